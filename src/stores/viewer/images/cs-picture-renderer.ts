import { actionBound } from 'mobx'
import { bind, log } from 'src/core/base/decorators'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { addPicture, layPicture, removePicture } from 'src/imaging/pixels/pictures'
import { CsRenderer } from './cs-renderer'

/** One picture, of which nobody knows how large it is in truth. */
export class CsPictureRenderer extends CsRenderer {
  /** `background` shows through what is transparent. */
  constructor(url: string, background: string, onNothing: () => void) {
    super([addPicture(url, background)], onNothing)
  }

  @actionBound @log('tile') override addViewport(tile: TileName) {
    super.addViewport(tile)
    this.oViewports.get(tile)?._toolStore.tools.hideMeasurements()
  }

  /** Answers what takes it away. */
  layPicture = (tile: TileName, name: string) => {
    const viewport = this.oViewports.get(tile)
    return viewport && layPicture(viewport.id, this.imageIds[0], name)
  }

  @bind override destroy() {
    super.destroy()
    removePicture(this.imageIds[0])
  }
}
