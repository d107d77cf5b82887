import type { Job } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { NoticeSender } from './notice-sender'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import type { Transceiver } from './transceiver'

/** Later they would replace what has been changed on the other device since. */
const TIMELY_MS = 3_600_000

/** All contact books with the ids of their members. */
export class ContactBooksSender extends NoticeSender {
  protected readonly noticeName = 'cb'

  constructor(job: Job, transceiver: Transceiver, session: SessionStore) {
    super('ContactBooksSender', job, transceiver, session)
  }

  /** From the database: the other device replaces its books by these, and the stores may still be loading theirs. */
  protected async readNotice(): Promise<PeerMessage | null> {
    if (Date.now() - this.job.createdAt > TIMELY_MS) {
      this.complete()
      return null
    }
    const { ContactBook, ContactBookMember } = this._session.db
    const books = [...(await ContactBook.read.all()).values()]
    const synced = books.map(async book => [
      book.id,
      { ...book, membersIds: await ContactBookMember.read.byContactBookId(book.id) },
    ])
    return {
      comSessionId: this.id,
      type: PeerMessageType.ContactBooks,
      contactBooks: Object.fromEntries(await Promise.all(synced)),
    }
  }
}
