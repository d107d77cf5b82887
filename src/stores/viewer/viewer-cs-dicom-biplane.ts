/*
 * Turns each image of a series into a source of its own and keeps paired views in step. The views
 * hold no reference to each other: each looks its partner up in the session's list of sources when
 * it needs it, so both must be in that list. While a film runs, the image index goes from the A
 * view to the B view; a request for the film goes the other way, from B to A.
 */
import { reaction } from 'mobx'
import { bind } from 'src/core/decorators'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { BiPlaneImageType, type TileName, ViewMode } from 'src/core/viewer/viewer-sources'
import type { Plane } from 'src/imaging/planes'
import type { SeriesFile } from 'src/imaging/series-files'
import type { SessionStore } from '../session/session-store'
import { getImagingPart, ViewerCsSource } from './viewer-cs-source'
import type { ShownSource } from './viewer-source'

/** One of two views of an examination that were taken at the same time. */
export class ViewerCsDicomBiPlane extends ViewerCsSource {
  override readonly modality = Modality.XA
  /**
   * Null for a file without a plane; then neither the reaction nor getFilm looks for a partner.
   */
  readonly oPlane: Plane | null

  constructor(
    session: SessionStore,
    src: Omit<ShownSource, 'store'>,
    private readonly file: SeriesFile,
  ) {
    super(session, src)
    this.oPlane = file.plane ?? null
    this.drawThumb().catch(error => console.warn('A view has no picture', error))
    // Index 0 is a valid image, hence the test by type. When the running A view moves from 4 to 5,
    // each viewport of its partner gets 5.
    this.setupReactions(
      // The second view shows what the first one does while that runs as a film.
      reaction(
        () => this.oPlane?.imageType === BiPlaneImageType.A && this.getRunningIndex(),
        index => {
          if (typeof index !== 'number') return
          for (const { updateStackIndex } of this.getPartner()?.oRendererStore?.oViewports.values() ?? []) {
            void updateStackIndex(index)
          }
        },
      ),
    )
  }

  /** Of each view, so that they can be told apart. */
  async drawThumb() {
    const [{ drawImage }, { toBlob }] = await Promise.all([
      import('src/imaging/series-picture'),
      import('src/imaging/series-files'),
    ])
    const { content, frames } = this.file
    const picture = await drawImage({ info: { numberOfFrames: frames }, content: await toBlob(content) })
    // The store may have been destroyed while the picture was drawn.
    if (picture && !this.destroyed) this.setThumbUrl(this.toAddress(picture))
  }

  protected async open() {
    const { CsDicomRendererStore } = await getImagingPart()
    return () => new CsDicomRendererStore([this.file], this.viewError)
  }

  private getRunningIndex(): number | undefined {
    const running = [...(this.oRendererStore?.oViewports.values() ?? [])].find(
      ({ _toolStore }) => _toolStore.oCinePlayOptions,
    )
    return running?.oStackIndex
  }

  private getPartner(): ViewerCsDicomBiPlane | undefined {
    const stores = this._session.viewerStore.oSrcList.map(({ store }) => store)
    // Matches the image that this plane refers to with the other's own id; undefined when that
    // view is not in the list.
    return stores.find(
      (store): store is ViewerCsDicomBiPlane =>
        store instanceof ViewerCsDicomBiPlane && store.oPlane?.sopInstanceId === this.oPlane?.referencedSopInstanceId,
    )
  }

  /** Both views have one film, that of the first. */
  @bind override getFilm(tile: TileName) {
    // Until the partner has a viewport, B falls back to its own film.
    const partner = this.oPlane?.imageType === BiPlaneImageType.B && this.getPartner()?.oRendererStore
    const [first] = partner ? partner.oViewports.values() : []
    return first ?? super.getFilm(tile)
  }
}

/** A source for each image of a series. */
export const splitSeries = (session: SessionStore, whole: ShownSource, files: readonly SeriesFile[]): ShownSource[] =>
  files.map(file => {
    // Two files of series s1 get two random ids, but both keep s1 as seriesId, by which the board
    // finds the file to save. The series' picture is not passed on, as the board releases its
    // address after the split.
    const src = { ...whole, id: crypto.randomUUID(), seriesId: whole.id, viewMode: ViewMode.DicomBiPlane }
    return {
      ...src,
      thumbSrc: undefined,
      store: new ViewerCsDicomBiPlane(session, { ...src, thumbSrc: undefined }, file),
    }
  })
