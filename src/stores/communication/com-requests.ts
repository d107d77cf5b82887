import { when } from 'mobx'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { buildLastEvent } from 'src/storage/last-event'
import type { MessageRecord } from 'src/storage/records'
import { getServerTime } from '../server-time'
import type { SessionStore } from '../session/session-store'
import type { MessageAnnouncer } from './message-announcer'
import type { MessageRecords } from './message-records'

type Needs =
  | '_root'
  | 'db'
  | 'userId'
  | 'destroyed'
  | 'oRegisteredToSocket'
  | 'chatStore'
  | 'contactsStore'
  | 'jobsManagerStore'
  | 'emitSocketMessage'

/** Who wants to write to the user and has to ask first; each request is a message in their chat. */
export class ComRequests {
  readonly _id = makeTraceId('ComRequests')
  private readonly requesting = new KeyedQueue()
  private settled: Promise<void> = Promise.resolve()
  /** Whom the user has let write since the start: where the server lists them all the same, the line has lost it. */
  private readonly admitted = new Set<string>()

  constructor(
    private readonly session: Pick<SessionStore, Needs>,
    private readonly records: MessageRecords,
    private readonly announcer: MessageAnnouncer,
  ) {}

  @bind @log('userIds') async updateComRequests(userIds: readonly string[]): Promise<void> {
    const created = await Promise.all(
      userIds.map(id =>
        this.requesting.run(id, async () => {
          if (await this.session.db.Message.read.hasComRequestByChatId(id)) return false
          await this.session.contactsStore.saveContact(id)
          await this.createComRequestMessage(id)
          return true
        }),
      ),
    )
    if (created.includes(true)) this.announcer.playMessageSound()
  }

  /** The server names all that are open. Those that aren't were answered on another own device, or not kept up. */
  @bind @log('userIds') settleComRequests(userIds: readonly string[]): Promise<void> {
    const settling = this.settle(userIds)
    this.settled = settling.catch(() => undefined)
    return settling
  }

  private async settle(userIds: readonly string[]) {
    const open = await this.session.db.Message.read.allRequesters()
    for (const id of open) if (!userIds.includes(id)) await this.updateComRequest(id)
    for (const id of userIds) if (this.admitted.has(id)) void this.tellAccepted(id)
    await this.updateComRequests(userIds.filter(id => !this.admitted.has(id)))
  }

  /** Each own device hears of the request itself and writes its own message: there is nothing to copy. */
  @bind @log('userId') async createComRequestMessage(userId: string): Promise<void> {
    const now = getServerTime(this.session)
    const message: MessageRecord = {
      id: crypto.randomUUID(),
      type: MessageType.ComAccess,
      senderId: userId,
      createdAt: now,
      savedAt: now,
      draft: false,
      read: false,
      caStage: ComAccessStage.New,
    }
    const chat = { contactId: userId, updatedAt: now, lastEvent: buildLastEvent(message) }
    const receiver = { messageId: message.id, contactId: this.session.userId, listType: ListType.To }
    await this.records.saveMessage(message, [chat], [receiver], [])
  }

  /**
   * Only the server can let somebody write; and what it has listed before it heard of the answer is no new request. A session
   * that has ended hears no more of its connection, and waits for ever.
   */
  private async awaitServer() {
    await when(() => this.session.oRegisteredToSocket && !this.session.destroyed)
    await this.settled
  }

  @bind @log('messageId', 'senderId') async acceptComRequest(messageId: string, senderId: string): Promise<void> {
    await this.tellAccepted(senderId)
    await this.session.db.Message.update.caStageAccepted(messageId)
    await this.session.jobsManagerStore.savePendingJobs(this.session.jobsManagerStore.getComAccessJobs(senderId))
    this.handleRequestAccepted(messageId, senderId)
  }

  private async tellAccepted(userId: string): Promise<void> {
    await this.awaitServer()
    this.admitted.add(userId)
    const payload = { channel: this.session.userId, userId, answer: true as const }
    let again: Promise<void> | undefined
    const repeat = () => void (again = this.tellAccepted(userId))
    this.session.emitSocketMessage({ type: CommonSocketMessage.RequestComOut, payload }, repeat)
    await again
  }

  /** Whoever writes to people or calls them wants to hear from them, also where others have to ask first. */
  @bind @log('userIds') async admit(userIds: readonly string[]): Promise<void> {
    await this.awaitServer()
    for (const id of new Set(userIds)) {
      if (id === this.session.userId) continue
      const request = await this.session.db.Message.read.comRequest(id)
      if (request) await this.acceptComRequest(request.id, id)
      else await this.tellAccepted(id)
    }
  }

  /** Another device of the user has accepted. */
  @bind @log('contactId') async updateComRequest(contactId: string): Promise<void> {
    const request = await this.session.db.Message.read.comRequest(contactId)
    if (!request) return
    await this.session.db.Message.update.caStageAccepted(request.id)
    this.handleRequestAccepted(request.id, contactId)
  }

  private handleRequestAccepted(messageId: string, senderId: string) {
    this.records.tellContactBooks({ update: [senderId] })
    this.session.chatStore.handleAcceptComRequest(messageId)
  }
}
