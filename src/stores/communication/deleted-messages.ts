import { markDeleted } from 'src/storage/main/deleted-message'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { SQLStatement } from 'src/storage/sql-connection'
import { getWireId } from './bound-ids'

/**
 * Tombstones of messages that the user has deleted. They are marked first: a deletion that breaks off goes on at the
 * next start. Later their senders, who may not have finished, would bring them back, and own devices that were off for
 * months. Each mark holds for one author's message only.
 */
export class DeletedMessages {
  constructor(
    private readonly db: Pick<PrivateSQL, 'DeletedMessage' | 'Message'>,
    private readonly ownId: string,
  ) {}

  /** Without an author: of anybody. */
  has(id: string, authorId?: string): Promise<boolean> {
    return this.db.DeletedMessage.read.exists(getWireId(id), authorId)
  }

  /** Somebody else's message with this id was deleted, and this author's wasn't. */
  async isOfOthers(id: string, authorId: string): Promise<boolean> {
    return !(await this.has(id, authorId)) && this.has(id)
  }

  /** Those of the messages that stand for themselves. `store` may store more along with the marks. */
  async add(
    ids: readonly string[],
    store: (marks: SQLStatement[]) => Promise<unknown> = this.db.DeletedMessage.create,
  ): Promise<void> {
    const authors = await this.db.Message.read.authorsIds(ids)
    const messages = Array.from(authors, ([messageId, authorId]) => ({
      messageId,
      wireId: getWireId(messageId),
      authorId: authorId ?? this.ownId,
    }))
    await store(markDeleted(messages, Date.now()))
  }

  /** Who has written it; null when it was not deleted. */
  readAuthor(id: string): Promise<string | null> {
    return this.db.DeletedMessage.read.authorId(getWireId(id), id)
  }

  forget(id: string): Promise<void> {
    return this.db.DeletedMessage.delete(getWireId(id), this.ownId)
  }

  /** Those that are still there. */
  readUnfinished(): Promise<string[]> {
    return this.db.DeletedMessage.read.unfinished(this.ownId)
  }
}
