import type { TextKey } from 'src/core/language/i18n'
import type { AttachmentType, ThumbKind } from 'src/core/media/file-types'
import type { Modality } from 'src/core/viewer/dicom-kinds'
import type { TileName, ViewMode } from 'src/core/viewer/viewer-sources'
import type { ViewerBind, ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import type { DicomMetadata } from 'src/storage/records'
import type { DicomTagRow } from 'src/imaging/files/dicom-parser-service'
import type { ImageFacts } from 'src/imaging/pixels/image-facts'
import type { Plane } from 'src/imaging/files/planes'
import type { ModalityBinds } from '../../settings/user-settings'
import type { Marks } from '../images/cs-annotations'
import type { ActionsLog } from '../images/cs-renderer-viewport-store'
import type { CsToolStore } from '../tools/cs-tool-store'

/** A file as the chat or the composer hands it to the viewer. */
export type ViewerSource = {
  id: string
  /** Of a file in the chat. */
  fileHash?: string
  name: string
  size: number
  thumbSrc?: Blob | string
  /** Of a file in the chat, as it was when it was opened. */
  thumb?: ThumbKind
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
  /** The source of the series from which it was taken, by which others know it. */
  seriesId?: string
  /** What an archive wants to hear before it hands out the images and their picture: the value of `Authorization`. */
  srcAuth?: { basic: string }
  /** Of images in an archive: the frames of each. */
  dicomWadoMetadata?: readonly number[]
  createdAt: number
}

/** The image in a tile, with what somebody has done to it there. Nothing of that is in the file. */
export type MarkedImage = {
  /** By their ids; `stackIndex` is the image that they stand on. */
  readonly oAnnotations: Marks
  readonly oMadeInvert: boolean
  readonly oMadeWindowLevelChange: boolean
  hold(index: number | null): Promise<void>
  readonly oShownIndex: number | null
  /** Whose it is by its own file; null before it is there. */
  readonly cFacts?: ImageFacts | null
  readHeldActions(): ActionsLog
  readSeenActions(): ActionsLog
  resetActionsLog(log: ActionsLog): void
  readonly _toolStore?: Pick<CsToolStore, 'oRequestText' | 'confirmRequestTextCb' | 'cancelRequestTextCb'>
}

/** Tools and actions of an imaging source, of which its menus are made. */
export type SourceBinds = {
  readonly modality: Modality
  readonly oBinds: ModalityBinds
  readonly cActiveBindGroup: ViewerToolGroup | null
  /** A tool that is on the pointer, or an action that is on for the image in a tile. */
  isOn(bind: ViewerBind, tile: TileName): boolean
  /** False where it isn't done. */
  toggleTool(bind: ViewerBind, tile: TileName): boolean
  setBinds(binds: ModalityBinds): void
  /** The list of keys is open. */
  readonly oShowShortcuts: boolean
  setShowShortcuts(value: boolean): void
  /** Everything that the file of the shown image says, while somebody reads it. */
  readonly oDicomTagList: readonly DicomTagRow[] | null
  closeViewTags(): void
}

/** What shows one source; each way of showing has its own, Cornerstone's too. */
export type SourceStore = {
  /** It can't be shown. */
  readonly oError: boolean
  /** Why, where that is known. */
  readonly oReason?: TextKey | null
  readonly oThumbUrl: string | null
  /** Before a tile shows it: ends when the first image is in memory, or can't be read. */
  readFirst?(): Promise<unknown> | undefined
  loadTile(tile: TileName): Promise<void>
  /** The tile shows something else now. */
  resetTile?(tile: TileName): void
  readonly canZoom: boolean
  zoomIn(tile: TileName): void
  zoomOut(tile: TileName): void
  /** Null where the image doesn't tell to which other one it belongs. */
  readonly oPlane?: Plane | null
  /** The tools of what Cornerstone shows; null while that is being opened. */
  readonly oBindsStore?: SourceBinds | null
  /** What a tile shows through Cornerstone. */
  getViewportByTile?(tile: TileName): MarkedImage | null | undefined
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

/** Whether a source is this one, or was taken from it. */
export const isOf =
  (id: string) =>
  (source: Pick<ViewerSource, 'id' | 'seriesId'>): boolean =>
    source.id === id || source.seriesId === id
