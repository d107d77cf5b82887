/*
 * Turns each image of a series into a source of its own with its own store, and keeps the two
 * views of one examination in step. Views find each other through the instance id that one refers
 * to and the other has, looked up in the viewer's current source list. While a film runs in the
 * first view, its index is passed on to the viewports of the second, and the controls of the
 * second view are led back to the film of the first.
 */
import { reaction } from 'mobx'
import { bind } from 'src/core/base/decorators'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { BiPlaneImageType, ViewMode } from 'src/core/viewer/viewer-sources'
import type { Plane } from 'src/imaging/files/planes'
import type { RemoteImage } from 'src/imaging/files/remote-image'
import type { ImageFile, SeriesFile } from 'src/imaging/files/series-files'
import type { SessionStore } from '../../session/session-store'
import { getThumbUrlByWado } from '../../study-search/study-sources'
import type { ShownSource } from '../sources/viewer-source'
import type { CsRendererViewportStore } from './cs-renderer-viewport-store'
import { getImagingPart, ViewerCsSource } from './viewer-cs-source'

export type PlaneFile = SeriesFile<ImageFile | RemoteImage>

/** One of two views of an examination that were taken at the same time. */
export class ViewerCsDicomBiPlane extends ViewerCsSource {
  override readonly modality = Modality.XA
  readonly oPlane: Plane | null

  constructor(
    session: SessionStore,
    src: Omit<ShownSource, 'store'>,
    private readonly file: PlaneFile,
  ) {
    super(session, src)
    this.oPlane = file.plane ?? null
    // Only images that are at hand as files are drawn here; for remote ones describeView has
    // already set a thumbnail address.
    if (!isRemote(file.content)) {
      this.drawThumb(file.content).catch(error => console.warn('A view has no picture', error))
    }
    this.setupReactions(
      // The second view shows what the first one does while that runs as a film.
      reaction(
        () => this.oPlane?.imageType === BiPlaneImageType.A && this.getRunningIndex(),
        index => {
          // The second view yields false here and a view without a running film undefined. Testing
          // for a number keeps index 0, which is falsy but valid.
          if (typeof index !== 'number') return
          for (const { updateStackIndex } of this.getPartner()?.oRendererStore?.oViewports.values() ?? []) {
            void updateStackIndex(index)
          }
        },
      ),
    )
  }

  /** Of each view, so that they can be told apart. */
  async drawThumb(file: ImageFile) {
    const [{ drawImage }, { toBlob }] = await Promise.all([
      import('src/imaging/pixels/series-picture'),
      import('src/imaging/files/series-files'),
    ])
    const content = await toBlob(file)
    const picture = await drawImage({ info: { numberOfFrames: this.file.frames }, content })
    // Loading the modules and drawing take a while, and the source may have been closed by then.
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
    // Read within the reaction above, so each step of the film triggers it again.
    return running?.oStackIndex
  }

  private getPartner(): ViewerCsDicomBiPlane | undefined {
    const stores = this._session.viewerStore.oSrcList.map(({ store }) => store)
    // Looked up anew on each call, as the partner is a separate source that may come later or go
    // earlier than this one.
    return stores.find(
      (store): store is ViewerCsDicomBiPlane =>
        store instanceof ViewerCsDicomBiPlane && store.oPlane?.sopInstanceId === this.oPlane?.referencedSopInstanceId,
    )
  }

  /** Both views have one film, that of the first. */
  @bind protected override findFilm(own: CsRendererViewportStore) {
    // With both views shown, the second one's viewport is swapped for the first viewport of its
    // partner. If the partner has no renderer or no viewport, `first` is undefined and the view
    // runs its own film.
    const partner = this.oPlane?.imageType === BiPlaneImageType.B && this.getPartner()?.oRendererStore
    const [first] = partner ? partner.oViewports.values() : []
    return first ?? own
  }
}

const isRemote = (content: PlaneFile['content']): content is RemoteImage => 'url' in content

/** What the source of one view has of its own. An archive's login stays with the images that it was meant for. */
function describeView({ content, frames }: PlaneFile): Partial<ShownSource> {
  if (!isRemote(content)) return { thumbSrc: undefined }
  const { url, authorization } = content
  // The thumbnail is taken from the middle, with frames counted from 1: 30 frames give 16, and a
  // single frame gives 1.
  return {
    srcs: [url],
    srcAuth: authorization ? { basic: authorization } : undefined,
    dicomWadoMetadata: [frames],
    thumbSrc: getThumbUrlByWado(url, Math.floor(frames / 2) + 1),
  }
}

/** A source for each image of a series. */
export const splitSeries = (session: SessionStore, whole: ShownSource, files: readonly PlaneFile[]): ShownSource[] =>
  files.map(file => {
    const id = crypto.randomUUID()
    // The order of the spreads matters: what describeView answers replaces the values of the whole
    // series. For a local file that includes an explicit undefined, which removes the series'
    // thumbnail until the view has drawn its own.
    const src = {
      ...whole,
      id,
      seriesId: whole.seriesId ?? whole.id,
      viewMode: ViewMode.DicomBiPlane,
      ...describeView(file),
    }
    return { ...src, store: new ViewerCsDicomBiPlane(session, src, file) }
  })
