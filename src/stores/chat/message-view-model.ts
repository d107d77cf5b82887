import { BaseStore } from 'src/core/base-store'
import type { ComAccessStage, DeliverStatus } from 'src/core/message-enums'
import type { ConnectionType, ListType } from 'src/core/record-enums'
import type { CallHistory, MessageRecord, ShortContact } from 'src/storage/records'
import type { Participant } from '../selection/participants'
import type { SessionStore } from '../session/session-store'
import type { MessageFileViewModel } from './message-file-view-model'

export type LinkPreviewData = {
  url: string
  title?: string
  siteName?: string
  favicon?: string
  description?: string
  image?: string
}

export type ReceiverStatus = {
  deliverTime?: number
  deliverStatus?: DeliverStatus | null
  duration?: number
  connectionType?: ConnectionType | null
}

export type ReceiversLists = Partial<Record<ListType, readonly Participant[]>>

export type MessageDetails = {
  contentEl: HTMLElement | null
  /** Hosts the thread. */
  threadEl: HTMLElement | null
  sender: ShortContact | null
  receiversLists: ReceiversLists
  participants: ReadonlyMap<string, { contact: ShortContact; history: CallHistory[string] }>
}

/** How a shown message reports itself to the store that finds it again by its id, its files and what it waits for. */
export type MessageRegistration = {
  message(add: boolean, message: MessageViewModel): void
  file(add: boolean, hash: string, message: MessageViewModel): void
  absentChild(add: boolean, messageId: string, message: MessageViewModel): void
}

export declare class MessageViewModel extends BaseStore {
  readonly chatId: string | null
  readonly data: Omit<MessageRecord, 'read' | 'caStage'>
  readonly isChild: boolean
  readonly isLinked: boolean
  readonly parentMessage: MessageViewModel | null
  readonly isOutgoing: boolean
  /** Stored within the grace period after it was written. */
  readonly receivedInTime: boolean
  readonly hashIndex: ReadonlyMap<string, ReadonlySet<MessageFileViewModel>>
  loadingChildren: boolean
  absentChildId: string | null
  oRead: boolean
  oCaStage: ComAccessStage | null
  oIsContentOpened: boolean
  oIsThreadOpened: boolean
  oIsInScreen: boolean
  oDetails: MessageDetails | null
  oFilesMap: ReadonlyMap<string, MessageFileViewModel>
  oLinksMap: ReadonlyMap<string, { el: HTMLElement; data: LinkPreviewData }>
  oSending: boolean
  oDeleting: boolean
  oDeliverStatuses: ReadonlyMap<string, ReceiverStatus>
  oVisible: boolean
  oChildMessages: readonly MessageViewModel[]
  oIsContentCollapsable: boolean
  readonly cIsReady: boolean
  readonly cDayTitle: string
  readonly cFormattedTime: string
  readonly cIsSelf: boolean
  /** Each contact carries how far the message has come. */
  readonly cReceiversWithStatuses: ReceiversLists
  readonly cReceiversCount: number
  readonly cDelegated: boolean
  readonly cReceiving: boolean
  readonly cCompleted: boolean
  readonly cDeliveringFailed: boolean
  readonly cHasAllFiles: boolean
  readonly cHasSomeFile: boolean
  constructor(
    chatId: string | null,
    record: MessageRecord,
    session: SessionStore,
    registration?: MessageRegistration,
    isChild?: boolean,
    isLinked?: boolean,
    parentMessage?: MessageViewModel,
  )
  initialize(): Promise<void>
  loadChildren(): Promise<void>
  loadAbsentChildren(): Promise<void>
  updateContentCollapsable(): void
  toggleContentOpened(value?: boolean): void
  toggleThreadOpened(): Promise<void>
  highlightHTMLText(): void
  openInViewer(fileId: string): Promise<void>
  requestDeletion(): void
  cancelDeletion(): void
  confirmDeletion(includeLinked: boolean): Promise<void>
  readMessage(): Promise<void>
  unreadMessage(): Promise<void>
  selectParticipants(): void
  reply(): Promise<void>
  replyAll(): Promise<void>
  forward(): Promise<void>
  confirmComAccess(): Promise<void>
  setRead(value: boolean): void
  setCaStage(value: ComAccessStage): void
  setSending(value: boolean): void
  setVisible(value: boolean): void
  setIsInScreen(value: boolean): void
  setIsContentOpened(value: boolean): void
  updateReceiverStatus(receiverId: string, fields: ReceiverStatus): void
}
