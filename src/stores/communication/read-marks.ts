import { makeTraceId } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { sliceArrayToChunks } from 'src/storage/media/bytes'
import type { SessionStore } from '../session/session-store'
import { bindId } from './bound-ids'
import type { MessageRecords } from './message-records'

/** Over the years there may be 100,000: each step is whole, and leaves others a turn. It is also what one job tells of. */
const READ_STEP = 10_000

/** What the user has read, here and on their other devices. */
export class ReadMarks {
  readonly _id = makeTraceId('ReadMarks')

  constructor(
    private readonly session: Pick<SessionStore, 'db' | 'userId' | 'chatStore' | 'jobsManagerStore' | 'devicesStore'>,
    private readonly records: MessageRecords,
  ) {}

  /** The other people whose chats show the message. */
  private async getChatsIdsByMessageId(messageId: string): Promise<string[]> {
    const [senderId, receivers] = await Promise.all([
      this.session.db.Message.read.singleSender(messageId),
      this.session.db.MessageReceiver.read.contactsIdsByMessageId(messageId),
    ])
    const ids = new Set([...(senderId ? [senderId] : []), ...receivers])
    ids.delete(this.session.userId)
    return [...ids]
  }

  @bind @log('messageId', 'read', 'fromOwnDevice') async updateMessageRead(
    messageId: string,
    read: boolean,
    fromOwnDevice = false,
  ): Promise<void> {
    await this.session.db.Message.update.read(messageId, read)
    if (!fromOwnDevice) await this.tellDevices([messageId])
    this.records.tellContactBooks({ update: await this.getChatsIdsByMessageId(messageId) })
    this.session.chatStore.handleUpdateMessageRead(messageId, read)
  }

  /** The user's other devices hear of one message how it is now, and of several that they are read. */
  tellDevices(ids: readonly string[], excludeDeviceIds?: readonly string[]): Promise<void> {
    const { getReadJobs, savePendingJobs } = this.session.jobsManagerStore
    return savePendingJobs(getReadJobs(ids, excludeDeviceIds))
  }

  @bind @log('chatId') async readAllMessages(chatId?: string): Promise<void> {
    const { read, update } = this.session.db.Message
    const ids = await (chatId ? read.unreadIdsByChatId(chatId) : read.allUnreadIds())
    if (!ids.length) return
    const { registry } = this.session.jobsManagerStore
    try {
      for (const step of sliceArrayToChunks(ids, READ_STEP)) {
        // What is marked is told, also if the app ends in between: the jobs are stored first, and tell what is marked by
        // the time they run.
        await registry.whileBusy(async () => {
          await this.tellDevices(step)
          await update.readMultiple(step, true)
        })
        this.session.chatStore.handleReadAllMessages(step)
      }
    } finally {
      this.records.tellContactBooks(chatId ? { update: [chatId] } : undefined)
    }
  }

  /**
   * Another own device tells which messages are read, by their authors. What is still to come brings its own statuses;
   * what was deleted has none.
   */
  @bind
  @log('idsByAuthor', 'fromDeviceId')
  async takeReadMarks(idsByAuthor: Readonly<Record<string, readonly string[]>>, fromDeviceId: string): Promise<void> {
    const { db, userId, devicesStore } = this.session
    const marks = Object.entries(idsByAuthor).flatMap(([authorId, ids]) =>
      ids.map(id => ({ authorId, places: [bindId(authorId, id), id] })),
    )
    const authors = await db.Message.read.authorsIds(marks.flatMap(({ places }) => places))
    const isOf = (id: string, authorId: string) => authors.has(id) && (authors.get(id) ?? userId) === authorId
    const ids = marks.flatMap(({ authorId, places }) => places.find(id => isOf(id, authorId)) ?? [])
    if (!ids.length) return
    await db.Message.update.readMultiple(ids, true)
    this.records.tellContactBooks({ update: await db.Message.read.chatsIds(ids) })
    this.session.chatStore.handleReadAllMessages(ids)
    // The other devices hear of it from the one that keeps them in step.
    if (devicesStore?.cIsCurrentDeviceTransmitter) await this.tellDevices(ids, [fromDeviceId])
  }
}
