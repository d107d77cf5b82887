import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { awaitDevices } from '../devices/await-devices'
import type { SessionStore } from '../session/session-store'
import { bindId } from './bound-ids'
import type { MessageRecords } from './message-records'

/** So many one job tells of. Over the years there may be 100,000. */
const NEWS_STEP = 10_000

/** What the user has read, here and on their other devices. */
export class ReadMarks {
  readonly _id = makeTraceId('ReadMarks')
  private readonly telling = new KeyedQueue()

  constructor(
    private readonly session: Pick<SessionStore, 'db' | 'userId' | 'chatStore' | 'jobsManagerStore' | 'devicesStore'>,
    private readonly records: MessageRecords,
  ) {}

  @bind @log('messageId', 'read', 'fromOwnDevice') async updateMessageRead(
    messageId: string,
    read: boolean,
    fromOwnDevice = false,
  ): Promise<void> {
    const { Message } = this.session.db
    await Message.update.read(messageId, read)
    if (!fromOwnDevice) await this.tellDevices([messageId])
    this.records.tellContactBooks({ read: await Message.read.chatsIds([messageId]) })
    this.session.chatStore.handleUpdateMessageRead(messageId, read)
  }

  /** The user's other devices hear of one message how it is now, and of several that they are read. */
  async tellDevices(ids: readonly string[], excludeDeviceIds?: readonly string[]): Promise<void> {
    const { jobsManagerStore } = this.session
    await jobsManagerStore.savePendingJobs(jobsManagerStore.getReadJobs(ids, excludeDeviceIds))
  }

  @bind @log('chatId') async readAllMessages(chatId?: string): Promise<void> {
    const { chatStore, db } = this.session
    const ids = chatId && (await db.Message.read.unreadIdsByChatId(chatId))
    if (ids && !ids.length) return
    try {
      await db.Message.update.readAll(chatId)
      if (ids) chatStore.handleReadAllMessages(ids)
    } finally {
      this.records.tellContactBooks({ read: chatId ? [chatId] : 'all' })
      if (!ids) await chatStore.refreshUnreadMessages() // those that the disk has refused stay
      void this.tellNews()
    }
  }

  /** Nobody waits until the other devices can be told. What the app's end leaves of it, the next start finds. */
  @bind async tellNews(): Promise<void> {
    const { db, devicesStore } = this.session
    const tell = async () => {
      await awaitDevices(devicesStore)
      for (;;) {
        const { ids, last } = await db.ReadNews.read.next(NEWS_STEP)
        if (!ids.length) return
        await this.tellDevices(ids)
        await db.ReadNews.delete(last)
      }
    }
    await this.telling.run('', tell).catch(error => console.error('What was read is told later', error))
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
    this.records.tellContactBooks({ read: await db.Message.read.chatsIds(ids) })
    this.session.chatStore.handleReadAllMessages(ids)
    // The other devices hear of it from the one that keeps them in step.
    if (devicesStore?.cIsCurrentDeviceTransmitter) await this.tellDevices(ids, [fromDeviceId])
  }
}
