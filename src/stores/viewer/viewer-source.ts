import type { AttachmentType } from 'src/core/file-types'
import type { ViewerSourceOrigin } from 'src/core/viewer-sources'
import type { DicomMetadata } from 'src/storage/records'

/** A file that the viewer shows. */
export type ViewerSource = {
  id: string
  fileHash: string
  name: string
  size: number
  thumbSrc?: string
  /** One address for a file; empty while it isn't here. */
  srcs: string[]
  isAudioRecordedInQuorl: boolean
  audioHasThumb: boolean
  attachmentType: AttachmentType
  /** MIME type. */
  type: string
  dicomMetadata?: DicomMetadata
  createdAt: number
}

/** What the chat asks of the viewer. */
export type SourceViewer = {
  readonly oPlace: ViewerSourceOrigin | null
  readonly oSrcList: readonly { id: string }[]
  isSrcExist(id: string): boolean
  openExistingSrc(id: string): void
  /** False when nothing was opened. */
  view(sources: ViewerSource[], origin: ViewerSourceOrigin, activeId: string): Promise<boolean>
}

/** The viewer comes with its own part of the app: until then there is nothing to open a file with. */
export const canView = <T extends object>(
  viewer: (T & Partial<SourceViewer>) | undefined,
): viewer is T & SourceViewer => !!viewer?.view
