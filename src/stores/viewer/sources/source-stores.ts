/*
 * Chooses how a source is shown and makes the store that does it. `getViewMode` derives a mode
 * from the DICOM class, the attachment type and the MIME type; `showSource` looks up the store
 * class for that mode, unless the caller names another mode. Each call makes a new store where the
 * mode has one, and whoever receives it has to destroy it.
 */
import { AttachmentType, GIF_MIME } from 'src/core/media/file-types'
import { isTextPreviewMime } from 'src/core/media/text-preview'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import { VIEW_MODE_BY_ATTACHMENT_TYPE, ViewMode } from 'src/core/viewer/viewer-sources'
import type { SessionStore } from '../../session/session-store'
import { ViewerCsDicom } from '../images/viewer-cs-dicom'
import { ViewerCsImageStore } from '../images/viewer-cs-image-store'
import { ViewerDicomPdfStore } from './viewer-dicom-pdf-store'
import { ViewerDicomSrStore } from './viewer-dicom-sr-store'
import { ViewerPlayerStore } from './viewer-player-store'
import type { ShownSource, SourceStore, ViewerSource } from './viewer-source'
import { ViewerSrc } from './viewer-src'
import { ViewerTextStore } from './viewer-text-store'

/**
 * The source comes without `store`, because the constructor runs before there is one to put in.
 */
type MakeStore = new (session: SessionStore, source: Omit<ShownSource, 'store'>) => SourceStore

/** What shows each kind. */
const STORES: Readonly<Record<ViewMode, MakeStore | null>> = {
  [ViewMode.CsImage]: ViewerCsImageStore,
  [ViewMode.Image]: ViewerSrc,
  [ViewMode.Svg]: ViewerSrc,
  [ViewMode.Pdf]: ViewerSrc,
  [ViewMode.Dicom]: ViewerCsDicom,
  [ViewMode.DicomBiPlane]: null, // `splitSeries` gives it one
  [ViewMode.Player]: ViewerPlayerStore,
  [ViewMode.Text]: ViewerTextStore,
  [ViewMode.DicomSr]: ViewerDicomSrStore,
  [ViewMode.DicomPdf]: ViewerDicomPdfStore,
  [ViewMode.Unknown]: null,
}

/** What is no image in a study. */
const MODE_BY_SOP_CLASS: Partial<Record<SopClassType, ViewMode>> = {
  [SopClassType.SR]: ViewMode.DicomSr,
  [SopClassType.PDF]: ViewMode.DicomPdf,
}

type Kind = Pick<ViewerSource, 'attachmentType' | 'type' | 'dicomMetadata'>

export function getViewMode({ attachmentType, type, dicomMetadata }: Kind): ViewMode {
  // The DICOM class goes first, so a report or a PDF in a study isn't opened as an image series.
  // Other classes aren't in the table and fall through to the attachment type.
  const medical = dicomMetadata && MODE_BY_SOP_CLASS[dicomMetadata.sopClassType]
  if (medical) return medical
  const mode = VIEW_MODE_BY_ATTACHMENT_TYPE[attachmentType] ?? ViewMode.Unknown
  // Text whose MIME type has no preview ends as Unknown, for which `STORES` holds null: the source
  // is still returned, with no store.
  if (attachmentType === AttachmentType.Text && !isTextPreviewMime(type)) return ViewMode.Unknown
  // Cornerstone would show the first picture only.
  return mode === ViewMode.CsImage && type === GIF_MIME ? ViewMode.Image : mode
}

/** `viewMode`: where somebody wants to see it in another way. */
export function showSource(session: SessionStore, source: ViewerSource, viewMode = getViewMode(source)): ShownSource {
  const shown = { ...source, viewMode }
  const Store = STORES[viewMode]
  return { ...shown, store: Store ? new Store(session, shown) : null }
}
