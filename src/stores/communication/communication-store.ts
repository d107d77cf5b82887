import type { GridLayout, GridSize } from 'src/core/file-types'
import type { UrlToFileInput } from '../editor/file-input'
import type { SelectionData } from './selection-data'
import { StoredMessagesStore } from './stored-messages-store'

/** A composed message that waits for being stored and sent. */
export type OutgoingQmail = {
  id: string
  linkedId?: string
  content: string
  urlToFileInput: UrlToFileInput
  selectionData: SelectionData
  invitation: boolean
}

export declare class CommunicationStore extends StoredMessagesStore {
  oToListWarning: boolean
  oIsCreatingMessage: boolean
  oSendingMessage: { showInfo: boolean; showLoader: boolean } | null
  oSendingQueue: readonly OutgoingQmail[]
  readonly cCanTakeNextMessage: boolean
  /** Size of a file's tile in pixels. */
  readonly cGridResolution: { width: number; height: number }
  /** True once the composer's content is queued for its addressees. */
  queueOutgoingQmailCreation(invitation?: boolean): Promise<boolean>
  getSelectionData(deletedIds: readonly string[]): SelectionData
  setToListWarning(value: boolean): void
  static getGridResolution(size: GridSize, layout: GridLayout): { width: number; height: number }
}
