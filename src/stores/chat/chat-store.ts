import { BaseStore } from 'src/core/base-store'
import type { ChatFilters, MessageRecord, ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { ChatFileSave } from './chat-file-save'
import type { ChatPeriodState, StaticPeriod } from './chat-period'
import type { MessageViewModel, ReceiverStatus } from './message-view-model'

export type ChatPage = {
  chatId: string
  loading: boolean
  /** Newest first. */
  messages: readonly MessageViewModel[]
  /** The last read found nothing more. */
  end: boolean
}

/** Distances of the pointer from the window's edges. */
export type PointerRect = { left: number; right: number; top: number; bottom: number }

export declare class ChatStore extends BaseStore {
  readonly _chatFileSaveStore: ChatFileSave
  oMessageIdInViewer: string | null
  oSelfUnreadMessages: readonly string[]
  oUnreadMessages: readonly string[]
  oLinkedMessage: MessageViewModel | null
  oChatElement: HTMLElement | null
  oCtxMenu: (PointerRect & { html: string; text: string }) | null
  oResults: ChatPage | null
  oDeletedUsersModal: readonly ShortContact[] | null
  oSearchInputText: string
  oSearchPhrase: string
  oFilters: ChatFilters
  oPeriod: ChatPeriodState
  readonly index: {
    readonly messages: ReadonlyMap<string, ReadonlySet<MessageViewModel>>
    readonly callMessages: ReadonlyMap<string, ReadonlySet<MessageViewModel>>
    readonly filesHashes: ReadonlyMap<string, ReadonlySet<MessageViewModel>>
    readonly absentChildren: ReadonlyMap<string, ReadonlySet<MessageViewModel>>
  }
  readonly cActiveChat: string | null
  readonly cMessageMaxHeight: number
  readonly cCanSendMessage: boolean
  constructor(root: RootStore, session: SessionStore)
  toggleFilter(key: keyof ChatFilters): void
  toggleDialogs(): void
  resetDialogs(): void
  updateStaticPeriod(period: StaticPeriod): void
  updatePeriodDate(key: 'from' | 'to', value: string): void
  resetPeriod(): void
  setSearchInputText(text: string): void
  setSearchPhrase(phrase: string): void
  getMessages(fromStart?: boolean, count?: number): Promise<void>
  switchMessagesContent(isOpened: boolean): void
  linkMessage(message: MessageRecord): void
  unlinkMessage(): void
  openDeletedUsersModal(userIds: readonly string[]): Promise<void>
  closeDeletedUsersModal(): void
  openCtxMenu(rect: PointerRect): void
  closeCtxMenu(): void
  setMessageIdInViewer(value: string | null): void
  setChatElement(element: HTMLElement | null): void
  updateUnreadMessages(): Promise<void>

  handleNewMessage(message: MessageRecord, chatsIds: readonly string[]): void
  handleDeleteMessage(messageId: string, read: boolean): void
  handleUpdateMessageRead(messageId: string, read: boolean): void
  handleReadAllMessages(messageIds: readonly string[]): void
  handleAcceptComRequest(messageId: string): void
  handleUpdateMessageReceiverStatuses(messageId: string, receiverId: string, fields: ReceiverStatus): void
  handleFileSegmentSent(receiverId: string, hash: string, segment: number): void
  handleFileSendingStopped(receiverId: string, hash: string): void
  handleFileSegmentReceived(hash: string, segment: number): void
  handleFileReceivingStopped(hash: string): void
  handleFileThumbReceived(hash: string): void
}
