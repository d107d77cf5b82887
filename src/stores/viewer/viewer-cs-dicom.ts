import { actionBound, observableRef } from 'mobx'
import { bind, log } from 'src/core/decorators'
import { DICOM_MIME } from 'src/core/media/file-types'
import { Modality } from 'src/core/viewer/dicom-kinds'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { ViewerAction as Action } from 'src/core/viewer/viewer-tools'
import { findBlob } from 'src/storage/media/blob-addresses'
import { isOfferedForModality } from './bind-rules'
import type { CsDicomRendererStore } from './cs-dicom-renderer-store'
import { readContent } from './read-content'
import { ViewerSrc } from './viewer-src'

const ACTIONS = [
  Action.ZoomFitScreen,
  Action.Zoom100,
  Action.CtrstInvert,
  Action.CtrstWlLung,
  Action.CtrstWlLiver,
  Action.CtrstWlBrain,
  Action.CtrstWlBone,
  Action.CtrstWlSoftTissue,
  Action.MoveTurn90Left,
  Action.MoveTurn90Right,
  Action.MoveFlipV,
  Action.MoveFlipH,
  Action.MiscReset,
]

/** A series of medical images, or a single one. */
export class ViewerCsDicom extends ViewerSrc {
  @observableRef accessor oRendererStore: CsDicomRendererStore | null = null
  readonly actions = ACTIONS.filter(action =>
    isOfferedForModality(action, (this.src.dicomMetadata?.modality ?? Modality.OT) as Modality),
  )
  /** Held from the start: to fetch a large file by its address takes as much room once more, which browsers refuse. */
  private readonly original = findBlob(this.src.srcs[0] as string)
  private readonly tiles = new Set<TileName>()
  private opening: ReturnType<ViewerCsDicom['open']> | undefined

  @bind override async loadTile(tile: TileName): Promise<void> {
    this.tiles.add(tile)
    const { files, Renderer } = await (this.opening ??= this.open())
    if (this.destroyed || !this.tiles.has(tile)) return
    if (!this.oRendererStore) this.setRendererStore(new Renderer(files, this.viewError))
    this.oRendererStore!.addViewport(tile)
  }

  @bind @log('tile') resetTile(tile: TileName) {
    this.tiles.delete(tile)
    this.oRendererStore?.removeViewport(tile)
    // The images may be many: they go with the last tile, unless another one takes them over.
    queueMicrotask(() => this.tiles.size || this.setRendererStore(null))
  }

  @bind applyAction(tile: TileName, action: Action) {
    this.oRendererStore?.oViewports.get(tile)?.applyAction(action)
  }

  private async open() {
    const toolkit = Promise.all([import('src/imaging/series-files'), import('./cs-dicom-renderer-store')])
    const [content, [{ openImage, openSeries }, { CsDicomRendererStore }]] = await Promise.all([
      this.original ?? readContent(this._session, this.src),
      toolkit,
    ])
    if (!content) throw new Error('The file of a series is gone')
    const files = await (this.src.type === DICOM_MIME ? openImage(content) : openSeries(content))
    if (!files.length) throw new Error('There are no images in the archive of a series')
    return { files, Renderer: CsDicomRendererStore }
  }

  @actionBound private setRendererStore(value: CsDicomRendererStore | null) {
    this.oRendererStore?.destroy()
    this.oRendererStore = value
  }

  @bind override destroy() {
    super.destroy()
    this.setRendererStore(null)
  }
}
