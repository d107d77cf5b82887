/*
 * Carries each change of a stored message through the session: it writes to the database and hands
 * the chat store the same fields. Changes of read marks also become jobs for the user's other
 * devices, unless they came from one. Deletions share one path: tombstones are written, jobs
 * dropped, records removed in steps, and then each affected chat gets a new preview or goes, too.
 * Jobs are held back during all of that.
 */
import { actionBound, observable } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { JobType } from 'src/core/job-enums'
import { DeliverStatus, MessageType } from 'src/core/message-enums'
import type { ConnectionType } from 'src/core/record-enums'
import type { ChatRecord, FileRecord, MessageReceiverRecord, MessageRecord } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import type { DeliverStatusesMap } from '../transfer/peer-messages'
import { DeletedMessages } from './deleted-messages'
import { MessageIds } from './message-ids'

/** So many messages are deleted in one go: a moment for the database. */
const DELETION_STEP = 500

/**
 * What becomes of stored messages: read marks, the delivery to each receiver, deletion. Every change goes to the
 * database first, then to the contact books, then to the chat.
 */
export abstract class MessageBookkeeping extends BaseStore {
  private readonly deletedMessages: DeletedMessages
  readonly messageIds: MessageIds

  /** The chat whose history the user wants to delete, while the question is open. */
  @observable accessor oDeleteChatHistoryModal: string | null = null

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('Communication')
    // One object serves this class and `messageIds`, so both go by the same tombstones.
    this.deletedMessages = new DeletedMessages(_session.db, _session.userId)
    this.messageIds = new MessageIds(_session.db, _session.userId, this.deletedMessages)
  }

  protected get db() {
    return this._session.db
  }
  protected get jobs() {
    return this._session.jobsManagerStore
  }

  /** The server's time: other devices compare it. */
  protected getNow(): number {
    // The difference is added: with a local clock at 10,000 and a delta of -2,000 the result is
    // 8,000.
    return Date.now() + this._root.socketApi.serverTimeDelta
  }

  /**
   * Callers don't wait for the contact books, and a failure there doesn't undo or fail a change
   * that is already stored.
   */
  protected tellContactBooks(changes?: { create?: string[]; update?: string[]; delete?: string[] }) {
    this._session.contactBooksManagerStore.handleUpdatedContacts(changes).catch(() => undefined)
  }

  /** The other people whose chats show the message. */
  protected async getChatsIdsByMessageId(messageId: string): Promise<string[]> {
    const [senderId, receivers] = await Promise.all([
      this.db.Message.read.singleSender(messageId),
      this.db.MessageReceiver.read.contactsIdsByMessageId(messageId),
    ])
    // A sender who is also a receiver counts once. Sender Anna with receivers Ben and the user
    // gives Anna and Ben; a note to oneself gives an empty list.
    const ids = new Set([...(senderId ? [senderId] : []), ...receivers])
    ids.delete(this._session.userId)
    return [...ids]
  }

  @bind @log('saveMessage') async saveMessage(
    message: MessageRecord,
    chats: readonly ChatRecord[],
    receivers: readonly MessageReceiverRecord[],
    files: readonly FileRecord[],
    replacesQuotation = false,
  ): Promise<void> {
    // When this fails, neither the contact books nor the chat hear of the message, so nothing is
    // shown that isn't stored.
    await this.db.Message.create(chats, message, receivers, files, replacesQuotation)
    const chatsIds = chats.map(({ contactId }) => contactId)
    this.tellContactBooks({ create: chatsIds })
    this._session.chatStore.handleNewMessage(message, chatsIds)
  }

  /** A message that arrives again after its deletion stays gone. */
  async isDeleted(messageId: string, authorId?: string): Promise<boolean> {
    if (await this.deletedMessages.has(messageId, authorId)) return true
    // Without a tombstone, the record itself may still be of the deleted type. Child messages of
    // that type don't count, nor does a missing record.
    const message = await this.db.Message.read.single(messageId)
    return message?.type === MessageType.Deleted && !message.child
  }

  /** The user has deleted a message of their own. */
  hasDeletedOwn(messageId: string): Promise<boolean> {
    return this.deletedMessages.has(messageId, this._session.userId)
  }

  // Deliveries

  /** Whether everybody whom another own device still wants to reach is known here. */
  async canDeliver(messageId: string, statuses: DeliverStatusesMap = {}): Promise<boolean> {
    // The user's own id always counts as known, whether or not it is among the receivers.
    const known = new Set([
      this._session.userId,
      ...(await this.db.MessageReceiver.read.contactsIdsByMessageId(messageId)),
    ])
    const isMail = (id: string) => id.includes('@')
    // A number is a delivery time, so that receiver needs nobody any more. With only Ben known, `{
    // anna: 1700, ben: null }` passes and `{ anna: null }` doesn't. Without statuses the answer is
    // true.
    return Object.entries(statuses).every(([id, status]) => typeof status === 'number' || isMail(id) || known.has(id))
  }

  /** An own device that doesn't know a receiver doesn't deliver to that person, whatever it was asked to do. */
  protected async takeBackDeliveries(messageId: string, statuses: DeliverStatusesMap): Promise<void> {
    const receivers = await this.db.MessageReceiver.read.byMessageId(messageId)
    // Receivers with a mail address only are left out: they have no contact id to compare.
    const unknown = receivers.filter(({ contactId }) => contactId && !Object.hasOwn(statuses, contactId))
    if (!unknown.length) return
    // Checked before anything is written, so the repeated call finds the same state. Going on here
    // could have two devices deliver the same message.
    const running = this.jobs.connectionsManager.cSender?.job
    if (running?.type === JobType.DeliverQmailToExternalUser && running.messageId === messageId) {
      throw new Error(`Message ${messageId} may just be handed over`) // unconfirmed, this comes again
    }
    // Only delegated deliveries come back; a receiver whose delivery has failed keeps that mark.
    const ids = unknown.flatMap(({ contactId, deliverStatus }) =>
      contactId && deliverStatus === DeliverStatus.Delegated ? contactId : [],
    )
    // Jobs are saved before the marks are cleared. If this breaks off in between, the receivers
    // are still marked as delegated and are found again; the other way round they would have
    // neither mark nor job.
    await this.jobs.savePendingJobs(this.jobs.getSendJobs(messageId, ids))
    await Promise.all(ids.map(id => this.setDeliverStatus(messageId, id, null)))
  }

  @bind @log('updateMessageReceiversStatuses', ['messageId', 'deliverStatuses']) async updateMessageReceiversStatuses(
    messageId: string,
    deliverStatuses: DeliverStatusesMap,
  ): Promise<void> {
    const receivers = await this.db.MessageReceiver.read.byMessageId(messageId)
    // Judges by the receivers as they were before this update; those without a contact id are
    // matched by their mail address.
    const isFailed = (receiverId: string) =>
      receivers.some(
        ({ contactId, email, deliverStatus }) =>
          (contactId || email) === receiverId && deliverStatus === DeliverStatus.Failed,
      )
    await Promise.all(
      Object.entries(deliverStatuses).map(async ([receiverId, status]) => {
        // A number is stored as delivery time and `false` as a failure. Any other value clears a
        // failure only, so a delegated delivery keeps its mark.
        if (typeof status === 'number') await this.updateMessageReceiverDeliverTime(messageId, receiverId, status)
        else if (status === false) await this.setDeliverStatus(messageId, receiverId, DeliverStatus.Failed)
        else if (isFailed(receiverId)) await this.setDeliverStatus(messageId, receiverId, null) // it is tried again
      }),
    )
  }

  /**
   * `null` clears the status. The chat is told only after the database has taken it.
   */
  protected async setDeliverStatus(messageId: string, receiverId: string, deliverStatus: DeliverStatus | null) {
    await this.db.MessageReceiver.update.status(messageId, receiverId, deliverStatus)
    this._session.chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, { deliverStatus })
  }

  @bind @log('updateMessageReceiversDelegated', ['messageId']) async updateMessageReceiversDelegated(
    messageId: string,
  ): Promise<void> {
    const receivers = await this.db.MessageReceiver.read.byMessageId(messageId)
    // `flatMap` drops the empty arrays: of Ben without a time, Anna with 1700 and somebody with
    // only a mail address, Ben alone remains.
    const waiting = receivers.flatMap(({ contactId, deliverTime }) => (!deliverTime && contactId) || [])
    await Promise.all(waiting.map(id => this.setDeliverStatus(messageId, id, DeliverStatus.Delegated)))
  }

  @bind
  @log('updateMessageReceiverDeliverTime', ['messageId', 'receiverId', 'time'])
  async updateMessageReceiverDeliverTime(messageId: string, receiverId: string, deliverTime: number): Promise<void> {
    await this.db.MessageReceiver.update.deliverTime(messageId, receiverId, deliverTime)
    // In the chat, a delivery time also takes away a mark such as failed or delegated.
    const fields = { deliverTime, deliverStatus: null }
    this._session.chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, fields)
  }

  /** Several runs may have been needed: what they took adds up. */
  @bind
  @log('updateMessageReceiverDeliverDuration', ['messageId', 'receiverId', 'connectionType', 'duration'])
  async updateMessageReceiverDeliverDuration(
    messageId: string,
    receiverId: string,
    connectionType: ConnectionType | null,
    duration: number,
  ): Promise<void> {
    const { read, update } = this.db.MessageReceiver
    // A stored 300 and a run of 200 give 500. Database and chat both get this total, not the
    // length of the last run.
    const total = (await read.duration(messageId, receiverId)) + duration
    await update.connectionTypeAndDuration(messageId, receiverId, connectionType, total)
    const fields = { connectionType, duration: total }
    this._session.chatStore.handleUpdateMessageReceiverStatuses(messageId, receiverId, fields)
  }

  // Read marks

  @bind @log('updateMessageRead', ['messageId', 'read', 'fromOwnDevice']) async updateMessageRead(
    messageId: string,
    read: boolean,
    fromOwnDevice = false,
  ): Promise<void> {
    await this.db.Message.update.read(messageId, read)
    // A change that came from an own device isn't sent on, or the devices would keep passing it to
    // each other.
    if (!fromOwnDevice) await this.syncStatuses([messageId])
    this.tellContactBooks({ update: await this.getChatsIdsByMessageId(messageId) })
    this._session.chatStore.handleUpdateMessageRead(messageId, read)
  }

  protected syncStatuses(messagesIds: readonly string[], excludeDeviceIds?: readonly string[]): Promise<void> {
    const type = JobType.SyncQmailStatusesToInternalDevice
    const { getSyncJobs, savePendingJobs } = this.jobs
    // The jobs of all messages are collected first and saved with a single call.
    return savePendingJobs(messagesIds.flatMap(id => getSyncJobs(type, id, undefined, excludeDeviceIds)))
  }

  /**
   * Without a chat, the unread messages of all chats are marked, and the contact books are told
   * without naming any.
   */
  @bind @log('readAllMessages', ['chatId']) async readAllMessages(chatId?: string): Promise<void> {
    const { read, update } = this.db.Message
    const ids = await (chatId ? read.unreadIdsByChatId(chatId) : read.allUnreadIds())
    // Nothing unread means no write, no redrawing and no jobs for other devices.
    if (!ids.length) return
    await update.readMultiple(ids, true)
    this.tellContactBooks(chatId ? { update: [chatId] } : undefined)
    this._session.chatStore.handleReadAllMessages(ids)
    await this.syncStatuses(ids)
  }

  // Deletion

  /** No job starts while messages and their jobs go. */
  private async whileBusy<T>(work: () => Promise<T>): Promise<T> {
    // The flag is lowered even when the work throws; otherwise jobs would stay held back after a
    // failed deletion.
    this.jobs.updateBusy(true)
    try {
      return await work()
    } finally {
      this.jobs.updateBusy(false)
    }
  }

  /** `includeLinked` also deletes the message that this one answers, the one that that one answers, and so on. */
  @bind @log('deleteMessage', ['messageId', 'includeLinked']) async deleteMessage(
    messageId: string,
    includeLinked: boolean,
  ): Promise<void> {
    await this.whileBusy(async () => {
      const ids = includeLinked ? await this.readThread(messageId) : [messageId]
      // Has to come before the removal: the author that each tombstone needs is read from the
      // stored message.
      await this.deletedMessages.add(ids)
      // The chats are read before `removeMessages` starts, as afterwards the records that lead to
      // them are gone.
      await this.removeMessages(ids, await this.db.Message.read.chatsIds(ids))
    })
  }

  private async readThread(messageId: string): Promise<string[]> {
    const ids = new Set<string>() // peers may have linked messages in a circle
    // If 3 answers 2 and 2 answers 1, the result is 3, 2, 1. A linked message that isn't stored
    // ends the walk, though its id is still included.
    for (let id: string | undefined = messageId; id && !ids.has(id); ) {
      ids.add(id)
      id = (await this.db.Message.read.single(id))?.linkedId
    }
    return [...ids]
  }

  /** Each step is whole, and leaves others a turn before the next one. */
  private async removeMessages(ids: readonly string[], chatsIds: readonly string[]) {
    // Callers hold jobs back through `whileBusy`. Authors are read while the records exist; `null`
    // stands for the user, so the set passed on holds their own messages. An id without a record
    // isn't in it.
    const authors = await this.db.Message.read.authorsIds(ids)
    this.jobs.deleteMessageJobs(ids, new Set(ids.filter(id => authors.get(id) === null)))
    let count = 0
    try {
      // 1,200 ids go as 500, 500 and 200. `count` grows only after a step has succeeded, so if the
      // second one fails it stays at 500.
      for (; count < ids.length; count += DELETION_STEP) {
        await this.db.Message.delete(ids.slice(count, count + DELETION_STEP))
      }
      await this.updateChats(chatsIds)
    } finally {
      // Also runs after a failure, so the chat drops exactly those messages that the database has
      // lost. A count beyond the end is harmless to `slice`.
      this._session.chatStore.handleDeleteMessages(ids.slice(0, count))
    }
  }

  /** What was left when the app ended in the middle of a deletion. Its jobs have to be known by then. */
  @bind @log('finishDeletions') async finishDeletions(): Promise<void> {
    // The tombstones were written before the interruption, so only the removal has to be repeated.
    const ids = await this.deletedMessages.readUnfinished()
    if (!ids.length) return
    await this.whileBusy(async () => this.removeMessages(ids, await this.db.Message.read.chatsIds(ids)))
  }

  private async updateChats(chatsIds: readonly string[]) {
    const ownId = this._session.userId
    const changes = { update: [] as string[], delete: [] as string[] }
    await Promise.all(
      chatsIds.map(async id => {
        // The chat with oneself stays, even when it has become empty.
        if (id === ownId) return
        // A chat for which no preview can be set is deleted, and left if it is open.
        if (await this.db.Chat.update.messagePreview(id, ownId)) changes.update.push(id)
        else {
          await this.db.Chat.delete(id)
          changes.delete.push(id)
          this.leaveChat(id)
        }
      }),
    )
    this.tellContactBooks(changes)
  }

  private leaveChat(id: string) {
    const { oParticipants, activateBlankMode } = this._session.selectionStore
    // Only a selection of this one person is closed; one with several participants stays as it is.
    if (oParticipants.size === 1 && oParticipants.has(id)) activateBlankMode()
  }

  @bind @log('confirmDeleteChatHistory') async confirmDeleteChatHistory(): Promise<void> {
    const chatId = this.oDeleteChatHistoryModal
    if (!chatId) return
    // The question closes before the long work starts, so a second confirmation finds no chat and
    // returns.
    this.setDeleteChatHistoryModal(null)
    await this.whileBusy(async () => {
      const messages = await this.db.Message.read.idsByChat(chatId)
      // Shared messages have other receivers and are kept; the rest are deleted for good.
      const idsOf = (shared: boolean) => messages.filter(({ isShared }) => isShared === shared).map(({ id }) => id)
      const [ids, sharedIds] = [idsOf(false), idsOf(true)]
      // Only unshared messages get tombstones. `deleteHistory` receives them along with the shared
      // ids, so both are handed to the database in one call.
      await this.deletedMessages.add(ids, note => this.db.Chat.deleteHistory(chatId, sharedIds, note))
      // Shared messages lose only their jobs for this chat; deliveries to other receivers go on.
      this.jobs.deleteMessageReceiverJobs(sharedIds, chatId)
      await this.removeMessages(ids, [chatId])
    })
    // Messages that stay for their other receivers have left this chat.
    if (this._session.chatStore.cActiveChat === chatId) await this._session.chatStore.getMessages(true)
  }

  @bind @log('cancelDeleteChatHistory') cancelDeleteChatHistory() {
    this.setDeleteChatHistoryModal(null)
  }

  /**
   * Changes the observable inside a MobX action, so observers react once it has ended.
   */
  @actionBound @log('setDeleteChatHistoryModal', ['value']) setDeleteChatHistoryModal(value: string | null) {
    this.oDeleteChatHistoryModal = value
  }
}
