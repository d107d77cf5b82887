/*
 * Registers the files of a series with the toolkit, hands the base renderer one image id per
 * frame, and removes the files again on destroy.
 */
import { bind } from 'src/core/decorators'
import type { RemoteImage } from 'src/imaging/remote-image'
import type { SeriesFile } from 'src/imaging/series-files'
import { addFile, getFrameId, removeFiles } from 'src/imaging/toolkit'
import { CsRenderer } from './cs-renderer'

/** The images of one series. */
export class CsDicomRendererStore extends CsRenderer {
  constructor(files: readonly SeriesFile<Blob | RemoteImage>[], onNothing: () => void) {
    const imageIds = files.flatMap(({ content, frames }) => {
      const id = addFile(content)
      // Frame numbers start at 1: a file with three frames gives 1, 2 and 3.
      return Array.from({ length: frames }, (_, i) => getFrameId(id, i + 1))
    })
    super(imageIds, onNothing)
  }

  @bind override destroy() {
    super.destroy()
    removeFiles(this.imageIds)
  }
}
