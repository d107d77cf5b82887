import { actionBound, observableRef, reaction } from 'mobx'
import { bind, log } from 'src/core/base/decorators'
import { Modality } from 'src/core/viewer/dicom-kinds'
import type { TileName } from 'src/core/viewer/viewer-sources'
import type { SessionStore } from '../../session/session-store'
import type { ShownSource } from '../sources/viewer-source'
import { ViewerSrc } from '../sources/viewer-src'
import type { ViewerCsBinds } from '../tools/viewer-cs-binds'
import type { CsRenderer } from './cs-renderer'
import type { CsRendererViewportStore } from './cs-renderer-viewport-store'

type Part = typeof import('./imaging-part')

let part: Part | undefined
/** Browsers take their time over an import even when they have it already, while the page draws the panel. */
export const getImagingPart = async (): Promise<Part> => (part ??= await import('./imaging-part'))

/** Nothing before somebody has seen an image. */
export const getLoadedImagingPart = () => part

/** A file that goes through Cornerstone, with its tools: medical images and pictures. */
export abstract class ViewerCsSource extends ViewerSrc {
  @observableRef accessor oRendererStore: CsRenderer | null = null
  @observableRef accessor oBindsStore: ViewerCsBinds | null = null
  readonly modality: Modality = Modality.Default
  private readonly tiles = new Set<TileName>()
  private opening: Promise<() => CsRenderer> | undefined

  constructor(session: SessionStore, src: Omit<ShownSource, 'store'>) {
    super(session, src)
    this.setupReactions(
      // Another user of this device has the window: images in the background would only take room.
      reaction(
        () => session._root.sessionsStore.cActiveSession === session,
        isActive => (isActive ? this.oRendererStore?.resume() : this.oRendererStore?.rest()),
      ),
    )
  }

  /** Answers what takes the images into memory: they leave it while no tile shows them. */
  protected abstract open(): Promise<() => CsRenderer>

  @bind override async loadTile(tile: TileName): Promise<void> {
    this.tiles.add(tile)
    // At once where it can be: the panel is drawn with the image's place then, not twice.
    if (this.oRendererStore) return this.oRendererStore.addViewport(tile)
    const makeStores = await this.prepare()
    if (!this.destroyed && this.tiles.has(tile)) makeStores().addViewport(tile)
  }

  protected async prepare(): Promise<() => CsRenderer> {
    const { tools } = this._session.viewerStore
    const [makeRenderer, { getUserSettingsModalityBinds }, { ViewerCsBinds }] = await Promise.all([
      (this.opening ??= this.open()),
      tools.use(),
      getImagingPart(),
    ])
    return () => {
      if (this.oRendererStore) return this.oRendererStore
      const renderer = makeRenderer()
      renderer.findFilm = this.findFilm
      const getBinds = () => getUserSettingsModalityBinds(this.modality)
      this.setStores(
        renderer,
        new ViewerCsBinds(this._session, renderer, this.modality, getBinds, tile => this.getFilm(tile)),
      )
      return renderer
    }
  }

  @bind @log('tile') resetTile(tile: TileName) {
    this.tiles.delete(tile)
    this.oRendererStore?.removeViewport(tile)
    // The images may be many: they go with the last tile, unless another one takes them over.
    queueMicrotask(() => this.tiles.size || this.setStores(null, null))
  }

  getViewportByTile(tile: TileName): CsRendererViewportStore | undefined {
    return this.oRendererStore?.oViewports.get(tile)
  }
  /** The viewport whose film the controls of a tile start and stop. */
  getFilm(tile: TileName): CsRendererViewportStore | undefined {
    const own = this.getViewportByTile(tile)
    return own && this.findFilm(own)
  }
  @bind protected findFilm(own: CsRendererViewportStore): CsRendererViewportStore {
    return own
  }

  @actionBound private setStores(renderer: CsRenderer | null, binds: ViewerCsBinds | null) {
    this.oBindsStore?.destroy()
    this.oRendererStore?.destroy()
    this.oRendererStore = renderer
    this.oBindsStore = binds
  }

  @bind override destroy() {
    super.destroy()
    this.setStores(null, null)
  }
}
