/*
 * Loads a file for the tiles of the viewer and turns it into addresses that the page can draw. The
 * small picture is fetched as soon as the store is made, the file itself when the first tile asks
 * for it; both end in observable addresses, or in an error with an optional reason. Small pictures
 * from archives share one queue per origin across all stores. Subclasses replace load(), and views
 * register what a tile can do. destroy() ends the requests and takes back the addresses made here.
 */
import { actionBound, observable } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { whenIdle } from 'src/core/loading/program-parts'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { within } from 'src/core/plugins/http'
import type { TextKey } from 'src/core/language/i18n'
import { IMAGE_VIEW_MODES, type TileName, ViewMode } from 'src/core/viewer/viewer-sources'
import { fetchPicture } from 'src/imaging/files/remote-image'
import { openDrawing } from 'src/core/hostile-markup/drawings'
import { isPictureTooLarge, readSlice } from 'src/core/media/picture-size'
import { fetchRange, isServedAsDrawing } from 'src/storage/media/addresses'
import { MediaService } from 'src/storage/media-service'
import type { SessionStore } from '../../session/session-store'
import { toRemoteImage } from './read-content'
import type { ShownSource, SourceStore } from './viewer-source'

/** What the view in a tile can be asked for. */
export type ViewControls = {
  zoomIn?(): void
  zoomOut?(): void
  /** What can be seen in it. */
  takeScreenshot(): Promise<Blob | null>
}

/** An archive draws one small picture after the other: somebody waits for the images themselves. */
const remoteThumbs = new KeyedQueue()
/** The next one is asked for then: an archive may have to fetch images from far away, or never answer. */
const REMOTE_PATIENCE_MS = 10_000

/** A file that the browser or a component of the page can draw: pictures, drawings and documents. */
export class ViewerSrc extends BaseStore implements SourceStore {
  @observable accessor oUrl: string | null = null
  @observable accessor oThumbUrl: string | null = null
  @observable accessor oError = false
  @observable accessor oReason: TextKey | null = null
  readonly canZoom: boolean = true
  private loading: Promise<void> | undefined
  private readonly controls = new Map<TileName, ViewControls>()
  /** Addresses that live as long as this store. */
  private readonly made: string[] = []
  protected readonly closing = new AbortController()

  constructor(
    readonly _session: SessionStore,
    readonly src: Omit<ShownSource, 'store'>,
  ) {
    super('ViewerSrc')
    void this.loadThumb()
  }

  loadTile(_tile: TileName): Promise<void> {
    // Further tiles get the promise of the first, so the file is loaded once. A failed one is kept
    // as well and isn't tried again.
    return (this.loading ??= this.load())
  }

  protected async load() {
    const url = await this.getUrl(this.src.srcs[0])
    // The store may have been closed during the wait; setUrl() and viewError() don't check that
    // themselves.
    if (this.destroyed) return
    if (url) this.setUrl(url)
    else this.viewError()
  }

  private async loadThumb() {
    const { thumbSrc, srcs, dicomWadoMetadata, viewMode } = this.src
    // An archive is asked only when the page has nothing better to do; other small pictures are
    // taken as they are.
    if (thumbSrc && dicomWadoMetadata) return whenIdle(() => this.loadRemoteThumb(thumbSrc as string))
    if (thumbSrc) return this.setThumbUrl(this.toAddress(thumbSrc))
    // Without a small picture the image itself serves as one; other kinds of files get none.
    if (IMAGE_VIEW_MODES.includes(viewMode)) this.setThumbUrl(await this.getUrl(srcs[0]))
  }

  /** The browser itself would ask for it without the login, and the page may show no pictures of other sites. */
  private async loadRemoteThumb(url: string) {
    const { signal } = this.closing
    try {
      const asked = await remoteThumbs.run(new URL(url).origin, async () => {
        // The series may have been closed while it waited for its turn.
        if (signal.aborted) return null
        const picture = fetchPicture(toRemoteImage(this.src, url), signal)
        // Holds the turn until the picture is there or the patience is over. A failure is passed
        // over here, since the same promise is awaited again below and reported there.
        await within(REMOTE_PATIENCE_MS, () => picture).catch(() => undefined)
        // Wrapped in an object: an async function that returned the promise itself would wait for
        // it, and the queue with it.
        return { picture }
      })
      const picture = await asked?.picture
      if (picture && !this.destroyed) this.setThumbUrl(this.toAddress(new Blob([picture])))
    } catch (error) {
      if (!this.destroyed) console.warn('An archive has sent no picture of a series', error)
    }
  }

  private async getUrl(source: Blob | string | undefined): Promise<string | null> {
    if (!source) return null
    const mayBePicture = IMAGE_VIEW_MODES.includes(this.src.viewMode)
    const mayBeDrawing = typeof source === 'string' && mayBePicture
    // A Blob is judged by its view mode alone; an address in another picture mode may still lead
    // to a drawing, so it is asked how it is served.
    const isDrawing = this.src.viewMode === ViewMode.Svg || (mayBeDrawing && (await isServedAsDrawing(source)))
    const read =
      typeof source === 'string'
        ? (offset: number, length: number) => fetchRange(source, offset, length)
        : readSlice(source)
    // Null for a picture that is too large: load() makes an error of it, loadThumb() shows
    // nothing.
    if (!isDrawing) return mayBePicture && (await isPictureTooLarge(read)) ? null : this.toAddress(source)
    const blob = typeof source === 'string' ? await MediaService.getBlobFromUrl(source) : source
    const drawing = blob && (await openDrawing(blob))
    if (blob && !drawing) this.setReason('content.labels.drawing_too_complex')
    return drawing && !this.destroyed ? this.toAddress(drawing) : null
  }

  /**
   * Strings pass through and stay out of `made`, so destroy() revokes only addresses that were
   * created here.
   */
  protected readonly toAddress = (source: Blob | string): string => {
    if (typeof source === 'string') return source
    const url = URL.createObjectURL(source)
    this.made.push(url)
    return url
  }

  /** Answers what takes them back: the tile shows something else. */
  @bind registerControls(tile: TileName, controls: ViewControls) {
    this.controls.set(tile, controls)
    return () => {
      // Another view may have taken over the tile by now, and its controls have to stay.
      if (this.controls.get(tile) === controls) this.controls.delete(tile)
    }
  }
  @bind @log() zoomIn(tile: TileName) {
    this.controls.get(tile)?.zoomIn?.()
  }
  @bind @log() zoomOut(tile: TileName) {
    this.controls.get(tile)?.zoomOut?.()
  }
  @bind @log() async takeScreenshot(tile: TileName): Promise<Blob | null> {
    return this.controls.get(tile)?.takeScreenshot() ?? null
  }

  @actionBound @log() viewError() {
    this.oError = true
  }
  @actionBound @log() thumbViewError() {
    this.oThumbUrl = null
  }
  @actionBound private setReason(value: TextKey) {
    this.oReason = value
  }
  @actionBound protected setUrl(value: string) {
    this.oUrl = value
  }
  @actionBound protected setThumbUrl(value: string | null) {
    // loadThumb() may get here after destroy(), as it waits for getUrl() in between.
    if (!this.destroyed) this.oThumbUrl = value
  }

  @bind override destroy() {
    super.destroy()
    // Reaches a request under way through its signal, and keeps one that still waits in the queue
    // from being sent.
    this.closing.abort()
    for (const url of this.made) URL.revokeObjectURL(url)
  }
}
