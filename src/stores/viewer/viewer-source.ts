import type { AttachmentType } from 'src/core/media/file-types'
import type { TileName, ViewMode } from 'src/core/viewer/viewer-sources'
import type { ViewerAction } from 'src/core/viewer/viewer-tools'
import type { DicomMetadata } from 'src/storage/records'

/** A file as the chat or the composer hands it to the viewer. */
export type ViewerSource = {
  id: string
  /** Of a file in the chat. */
  fileHash?: string
  name: string
  size: number
  thumbSrc?: Blob | string
  /** One for a file, its address empty while it isn't here; the images of a DICOM series in their order. */
  srcs: (Blob | string)[]
  isAudioRecordedInQuorl: boolean
  audioHasThumb: boolean
  /** Names the archive of a series among the files of the message being written. */
  draftFile?: string
  attachmentType: AttachmentType
  /** MIME type. */
  type: string
  dicomMetadata?: DicomMetadata
  createdAt: number
}

/** What shows one source; each way of showing has its own, the imaging toolkit's too. */
export type SourceStore = {
  /** It can't be shown. */
  readonly oError: boolean
  readonly oThumbUrl: string | null
  loadTile(tile: TileName): Promise<void>
  /** The tile shows something else now. */
  resetTile?(tile: TileName): void
  readonly canZoom: boolean
  zoomIn(tile: TileName): void
  zoomOut(tile: TileName): void
  /** What can be done at once with the image in a tile. */
  readonly actions?: readonly ViewerAction[]
  applyAction?(tile: TileName, action: ViewerAction): void
  takeScreenshot(tile: TileName): Promise<Blob | null>
  viewError(): void
  thumbViewError(): void
  destroy(): void
}

/** A source in the viewer. Replaced, never changed. */
export type ShownSource = ViewerSource & {
  viewMode: ViewMode
  /** None for what nothing in the app can show. */
  store: SourceStore | null
}
