import { actionBound, observableRef } from 'mobx'
import { bind, log } from 'src/core/decorators'
import { DICOM_MIME } from 'src/core/media/file-types'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { MediaService } from 'src/storage/media-service'
import type { CsDicomRendererStore } from './cs-dicom-renderer-store'
import { ViewerSrc } from './viewer-src'

/** A series of medical images, or a single one. */
export class ViewerCsDicom extends ViewerSrc {
  @observableRef accessor oRendererStore: CsDicomRendererStore | null = null
  private readonly tiles = new Set<TileName>()
  private opening: ReturnType<ViewerCsDicom['open']> | undefined

  @bind override async loadTile(tile: TileName): Promise<void> {
    this.tiles.add(tile)
    const { files, Renderer } = await (this.opening ??= this.open())
    if (this.destroyed || !this.tiles.has(tile)) return
    if (!this.oRendererStore) this.setRendererStore(new Renderer(files))
    this.oRendererStore!.addViewport(tile)
  }

  @bind @log('tile') resetTile(tile: TileName) {
    this.tiles.delete(tile)
    this.oRendererStore?.removeViewport(tile)
    // The images may be many: they go with the last tile, unless another one takes them over.
    queueMicrotask(() => this.tiles.size || this.setRendererStore(null))
  }

  private async open() {
    const toolkit = Promise.all([import('src/imaging/series-files'), import('./cs-dicom-renderer-store')])
    const [content, [{ openImage, openSeries }, { CsDicomRendererStore }]] = await Promise.all([this.read(), toolkit])
    if (!content) throw new Error('The file of a series is gone')
    const files = await (this.src.type === DICOM_MIME ? openImage(content) : openSeries(content))
    if (!files.length) throw new Error('There are no images in the archive of a series')
    return { files, Renderer: CsDicomRendererStore }
  }

  private async read(): Promise<Blob | null> {
    const { draftFile, srcs } = this.src
    if (draftFile) return this._session.db.files.getEditorFile(draftFile)
    const [source] = srcs
    return typeof source === 'string' ? MediaService.getBlobFromUrl(source) : source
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
