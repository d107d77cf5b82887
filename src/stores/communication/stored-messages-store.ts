import { BaseStore } from 'src/core/base-store'
import type { ConnectionType } from 'src/core/record-enums'
import type { LastEvent } from 'src/core/message-enums'
import type { CallHistory, ChatRecord, FileRecord, MessageReceiverRecord, MessageRecord } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { DeliverStatusesMap, FromDevice, MessageContentPayload } from '../transfer/peer-messages'

/** Keeps the stored messages in step with what happens elsewhere: first the database, then contact books and chat. */
export declare abstract class StoredMessagesStore extends BaseStore {
  readonly _root: RootStore
  readonly _session: SessionStore
  oDeleteChatHistoryModal: string | null
  /** 1 asks, 2 works, 3 tells that it is done. */
  oReindexingStep: 1 | 2 | 3 | null
  constructor(root: RootStore, session: SessionStore)

  saveMessage(
    message: MessageRecord,
    chats: readonly ChatRecord[],
    receivers: readonly MessageReceiverRecord[],
    files: readonly FileRecord[],
  ): Promise<void>
  saveMessageContentReceivedFromDevice(
    payload: MessageContentPayload,
    readStatus: boolean | undefined,
    deliverStatuses: DeliverStatusesMap | undefined,
    filesDirectories: ReadonlyMap<string, string>,
    fromDevice: FromDevice,
  ): Promise<void>
  updateReceivedMessageStatuses(
    messageId: string,
    readStatus: boolean | undefined,
    deliverStatuses: DeliverStatusesMap | undefined,
    fromDeviceId: string,
  ): Promise<void>
  updateMessageReceiversDelegated(messageId: string): Promise<void>
  updateMessageReceiverDeliverTime(messageId: string, receiverId: string, time: number): Promise<void>
  updateMessageReceiverDeliverDuration(
    messageId: string,
    receiverId: string,
    connectionType: ConnectionType | null,
    duration: number,
  ): Promise<void>
  disableMessageChildFlag(message: MessageRecord): Promise<void>
  updateMessageRead(messageId: string, read: boolean, fromOwnDevice?: boolean): Promise<void>
  readAllMessages(chatId?: string): Promise<void>
  deleteMessage(messageId: string, includeLinked: boolean): Promise<void>

  setDeleteChatHistoryModal(contactId: string | null): void
  confirmDeleteChatHistory(): Promise<void>
  cancelDeleteChatHistory(): void

  updateComRequests(userIds: readonly string[]): Promise<void>
  createComRequestMessage(userId: string): Promise<void>
  acceptComRequest(messageId: string, senderId: string): Promise<void>
  updateComRequest(contactId: string): Promise<void>

  createCallMessage(
    callId: string,
    remoteSenderId: string | undefined,
    receiverId: string,
    historyData: CallHistory,
    declined: boolean,
    merged: boolean,
    messageId?: string,
  ): Promise<void>

  requestReindexing(): void
  cancelReindexing(): void
  reindexMessages(): Promise<void>

  static getNotificationContentFromEvent(event: LastEvent): string
}
