import { bind } from 'src/core/base/decorators'
import type { RemoteImage } from 'src/imaging/files/remote-image'
import type { ImageFile, SeriesFile } from 'src/imaging/files/series-files'
import { addFile, getFrameId, removeFiles } from 'src/imaging/pixels/toolkit'
import { CsRenderer } from './cs-renderer'

type File = SeriesFile<ImageFile | RemoteImage>

/** Names the images of files, each of them once. `ids`: of files that have a name already. */
function makeNaming(ids: Map<File['content'], string>) {
  return (files: readonly File[]) =>
    files.flatMap(({ content, frames }) => {
      const id = ids.get(content) ?? addFile(content)
      ids.set(content, id)
      return Array.from({ length: frames }, (_, i) => getFrameId(id, i + 1))
    })
}

/** The images of one series. */
export class CsDicomRendererStore extends CsRenderer {
  private readonly nameImages: ReturnType<typeof makeNaming>

  /** `findOrder`: answers the same files in their right order. `firstId`: of the first file, if it was read before. */
  constructor(
    files: readonly File[],
    onNothing: () => void,
    private findOrder?: () => Promise<readonly File[]>,
    firstId?: string,
  ) {
    const nameImages = makeNaming(new Map(firstId ? [[files[0].content, firstId]] : []))
    super(nameImages(files), onNothing)
    this.nameImages = nameImages
  }

  @bind override goOn() {
    super.goOn()
    void this.putInOrder()
  }

  private async putInOrder() {
    if (this.oFailed.size === this.imageIds.length) return // it may take seconds to look into such a file once more
    const { findOrder } = this
    this.findOrder = undefined
    try {
      const files = await findOrder?.()
      if (files && !this.destroyed) this.arrange(this.nameImages(files))
    } catch (error) {
      console.warn('Images stay in the order of their archive:', error)
    }
  }

  @bind override destroy() {
    super.destroy()
    removeFiles(this.imageIds)
  }
}
