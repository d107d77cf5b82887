import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { MessageType } from 'src/core/records/message-enums'
import type { MessageTwin } from 'src/storage/main/message'
import type { ChatRecord, FileRecord, MessageReceiverRecord, MessageRecord } from 'src/storage/records'
import type { ContactChanges } from '../contact-books/contact-books-manager'
import type { SessionStore } from '../session/session-store'
import type { DeletedMessages } from './deleted-messages'

type Needs = 'db' | 'userId' | 'chatStore' | 'contactBooksManagerStore'

/** Stores messages. Every change goes to the database first, then to the contact books, then to the chat. */
export class MessageRecords {
  readonly _id = makeTraceId('MessageRecords')

  constructor(
    private readonly session: Pick<SessionStore, Needs>,
    private readonly deletedMessages: DeletedMessages,
  ) {}

  tellContactBooks(changes: ContactChanges) {
    this.session.contactBooksManagerStore.handleUpdatedContacts(changes).catch(() => undefined)
  }

  @bind @log() async saveMessage(
    message: MessageRecord,
    chats: readonly ChatRecord[],
    receivers: readonly MessageReceiverRecord[],
    files: readonly FileRecord[],
    replacesQuotation = false,
    twin: MessageTwin | null = null,
  ): Promise<void> {
    await this.session.db.Message.create(chats, message, receivers, files, replacesQuotation, twin)
    const chatsIds = chats.map(({ contactId }) => contactId)
    this.tellContactBooks({ create: chatsIds })
    this.session.chatStore.handleNewMessage(message, chatsIds)
    if (twin) this.session.chatStore.handleNewMessage(twin.message, [])
  }

  /** A message that arrives again after its deletion stays gone. */
  @bind async isDeleted(messageId: string, authorId?: string): Promise<boolean> {
    if (await this.deletedMessages.has(messageId, authorId)) return true
    const message = await this.session.db.Message.read.single(messageId)
    return message?.type === MessageType.Deleted && !message.child
  }

  /** An own message that comes again is taken again. */
  @bind forgetDeletion(messageId: string): Promise<void> {
    return this.deletedMessages.forget(messageId)
  }

  /** Of a message that the user has deleted. */
  @bind readDeletedAuthor(messageId: string): Promise<string | null> {
    return this.deletedMessages.readAuthor(messageId)
  }

  /** The user has deleted a message of their own. */
  @bind hasDeletedOwn(messageId: string): Promise<boolean> {
    return this.deletedMessages.has(messageId, this.session.userId)
  }
}
