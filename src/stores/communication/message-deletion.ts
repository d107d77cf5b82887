import { actionBound, observable } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import type { SessionStore } from '../session/session-store'
import { getDeliverStatuses } from '../transfer/deliver-statuses'
import { type DeliverStatusesMap, UNKNOWN_TIME } from '../transfer/peer-messages'
import type { DeletedMessages } from './deleted-messages'
import type { MessageRecords } from './message-records'

/** So many messages are deleted in one go: a moment for the database. */
const DELETION_STEP = 500

type Needs = 'db' | 'userId' | 'chatStore' | 'contactsStore' | 'selectionStore' | 'jobsManagerStore'

/** Messages and whole chats leave with all that belongs to them. */
export class MessageDeletion {
  readonly _id = makeTraceId('MessageDeletion')

  /** The chat whose history the user wants to delete, while the question is open. */
  @observable accessor oDeleteChatHistoryModal: string | null = null

  constructor(
    private readonly session: Pick<SessionStore, Needs>,
    private readonly records: MessageRecords,
    private readonly deletedMessages: DeletedMessages,
    /** Hears of the messages that are marked as deleted, at once. */
    private readonly onMarked: (ids: readonly string[]) => void,
  ) {}

  /** `includeLinked` also deletes the message that this one answers, the one that that one answers, and so on. */
  @bind @log('messageId', 'includeLinked') async deleteMessage(
    messageId: string,
    includeLinked: boolean,
  ): Promise<void> {
    await this.session.jobsManagerStore.registry.whileBusy(async () => {
      const ids = includeLinked ? await this.readThread(messageId) : [messageId]
      await this.deletedMessages.add(ids)
      this.onMarked(ids)
      await this.removeMessages(ids, await this.session.db.Message.read.chatsIds(ids))
    })
  }

  private async readThread(messageId: string): Promise<string[]> {
    const ids = new Set<string>() // peers may have linked messages in a circle
    for (let id: string | undefined = messageId; id && !ids.has(id); ) {
      ids.add(id)
      id = (await this.session.db.Message.read.single(id))?.linkedId
    }
    return [...ids]
  }

  /** Whether somebody still waits for an own message that this one leads to, whichever own device delivers it. */
  @bind async isLinkedAwaited(messageId: string): Promise<boolean> {
    const [, ...ids] = await this.readThread(messageId)
    return (await this.session.db.MessageReceiver.read.awaited(ids, [], this.session.userId)).length > 0
  }

  /**
   * Of own messages that somebody still waits for, or of which own devices have something to hear: who has them, and that
   * nobody else gets them any more; whether a mail has left, only the device knows that sends it. `receiverId`: they leave
   * the chat with that person only.
   */
  private async readEnds(ids: readonly string[], receiverId?: string): Promise<Map<string, DeliverStatusesMap>> {
    const { userId, db, jobsManagerStore } = this.session
    const { awaited, byMessagesIds } = db.MessageReceiver.read
    const ends = new Map<string, DeliverStatusesMap>()
    const inWorkIds = ids.filter(id => jobsManagerStore.messageIndex.has(id))
    for (const [id, receivers] of await byMessagesIds(await awaited(ids, inWorkIds, userId))) {
      const left = receivers.filter(({ contactId }) => !receiverId || contactId === receiverId)
      const statuses = Object.entries(getDeliverStatuses(left)).map(([contactId, status]) => [
        contactId,
        status ?? (contactId.includes('@') ? UNKNOWN_TIME : contactId === userId && null),
      ])
      ends.set(id, Object.fromEntries(statuses))
    }
    return ends
  }

  /** Each step is whole, and leaves others a turn before the next one. */
  private async removeMessages(ids: readonly string[], chatsIds: readonly string[]) {
    const { deleteMessageJobs, ends } = this.session.jobsManagerStore
    await deleteMessageJobs(ids, true)
    await ends.tellOfEnds(await this.readEnds(ids))
    const receivers = await this.session.db.MessageReceiver.read.contactsIds(ids)
    const others = new Set([...receivers.values()].flatMap(contactsIds => [...contactsIds]))
    for (const id of chatsIds) others.delete(id)
    let count = 0
    try {
      for (; count < ids.length; count += DELETION_STEP) {
        await this.session.db.Message.delete(ids.slice(count, count + DELETION_STEP))
      }
      await this.updateChats(chatsIds)
      const { forgetUnneeded } = this.session.contactsStore
      await forgetUnneeded(chatsIds)
        .then(() => forgetUnneeded([...others], false))
        .catch(error => console.error('People whom nothing names', error)) // the next start does it
      await this.session.db.emptyLog()
    } finally {
      this.session.chatStore.handleDeleteMessages(ids.slice(0, count))
    }
  }

  /** What was left when the app ended in the middle of a deletion. Its jobs have to be known by then. */
  @bind @log() async finishDeletions(): Promise<void> {
    const { Chat, Message } = this.session.db
    const [ids, silentIds] = await Promise.all([this.deletedMessages.readUnfinished(), Chat.read.idsWithoutEvent()])
    if (!ids.length && !silentIds.length) return
    const chatsIds = new Set([...(await Message.read.chatsIds(ids)), ...silentIds])
    await this.session.jobsManagerStore.registry.whileBusy(() => this.removeMessages(ids, [...chatsIds]))
  }

  private async updateChats(chatsIds: readonly string[]) {
    const ownId = this.session.userId
    const { Chat } = this.session.db
    const renew = (id: string) => Chat.update.messagePreview(id, ownId)
    await Promise.all(
      chatsIds.map(async id => {
        if (id === ownId) return
        let isLeft = await renew(id)
        if (!isLeft) {
          await Chat.delete(id)
          isLeft = await renew(id) // somebody may have written just before
        }
        // At once: who writes next is told of after it.
        this.records.tellContactBooks(isLeft ? { update: [id] } : { delete: [id] })
        if (!isLeft) this.leaveChat(id)
      }),
    )
  }

  private leaveChat(id: string) {
    const { oParticipants, activateBlankMode } = this.session.selectionStore
    if (oParticipants.size === 1 && oParticipants.has(id)) activateBlankMode()
  }

  @bind @log() async confirmDeleteChatHistory(): Promise<void> {
    const chatId = this.oDeleteChatHistoryModal
    if (!chatId) return
    this.setDeleteChatHistoryModal(null)
    await this.session.jobsManagerStore.registry.whileBusy(async () => {
      const messages = await this.session.db.Message.read.idsByChat(chatId)
      const idsOf = (shared: boolean) => messages.filter(({ isShared }) => isShared === shared).map(({ id }) => id)
      const [ids, sharedIds] = [idsOf(false), idsOf(true)]
      const sharedEnds = await this.readEnds(sharedIds, chatId)
      await this.deletedMessages.add(ids, marks => this.session.db.Chat.deleteHistory(chatId, sharedIds, marks))
      this.onMarked(ids)
      const { deleteMessageReceiverJobs, ends } = this.session.jobsManagerStore
      await deleteMessageReceiverJobs(sharedIds, chatId)
      await ends.tellOfEnds(sharedEnds)
      await this.removeMessages(ids, [chatId])
    })
    // Messages that stay for their other receivers have left this chat.
    if (this.session.chatStore.cActiveChat === chatId) await this.session.chatStore.getMessages(true)
  }

  @bind @log() cancelDeleteChatHistory() {
    this.setDeleteChatHistoryModal(null)
  }

  @actionBound @log('value') setDeleteChatHistoryModal(value: string | null) {
    this.oDeleteChatHistoryModal = value
  }
}
