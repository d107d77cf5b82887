import { BaseStore } from 'src/core/base-store'
import type { AttachmentType } from 'src/core/file-types'
import type { SopClassType } from 'src/core/dicom-kinds'
import type { FileRecord } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'

export declare class MessageFileViewModel extends BaseStore {
  readonly order: number
  /** The file's place in the message's content. */
  readonly el: HTMLElement
  readonly data: FileRecord
  filePath: string | null
  oDir: string | null
  oThumbnail: string | null
  oExist: boolean
  oExistSegments: number
  oReceiving: boolean
  oSentSegments: number | null
  readonly cShowDicomMetadata: boolean
  constructor(order: number, data: FileRecord, el: HTMLElement, session: SessionStore)
  initialize(refreshDir?: boolean): Promise<void>
  handleSegmentSent(segment: number): void
  handleSendingStopped(): void
  handleSegmentReceived(segment: number): void
  handleReceivingStopped(): Promise<void>
  handleThumbReceived(): Promise<void>
  static getFileIcon(attachmentType: AttachmentType, sopClassType?: SopClassType): string
}
