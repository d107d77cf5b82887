import { RestApi } from 'src/api/rest-api'
import type { SessionStore } from '../session/session-store'

const RETRY = { retries: Number.POSITIVE_INFINITY, delayMs: 20_000, jitterMs: 5000, statuses: [408, 425, 429] }

/**
 * Tells the back end who is written to: it asks for consent where somebody wants that, and nothing is delivered before.
 * So a notice that can't get through now outlives the app's end.
 */
export class QmailNotices {
  private readonly forgotten = new Set<string>()

  constructor(
    private readonly session: Pick<SessionStore, 'db' | 'destroyed' | 'cPrivateRestData'>,
    private readonly admit: (userIds: readonly string[]) => Promise<void>,
  ) {}

  /** These messages were deleted: nobody is asked any more. */
  forget(messagesIds: readonly string[]) {
    for (const id of messagesIds) this.forgotten.add(id)
  }

  /** Goes on with what the last run has left. */
  async resume(): Promise<void> {
    for (const [messageId, receivers] of await this.session.db.QmailNotice.read.all()) {
      void this.send(messageId, receivers)
    }
  }

  /** When it is through, the notice is sure to be sent, though maybe later; on a full disk only while the app runs. */
  async add(messageId: string, receivers: readonly string[]): Promise<void> {
    void this.send(messageId, receivers)
    await this.session.db.QmailNotice.createDelete([[messageId, receivers]]).catch(error =>
      console.error('A notice was not stored', error),
    )
  }

  private async send(messageId: string, receivers: readonly string[]) {
    const retry = { ...RETRY, shouldContinue: () => !this.session.destroyed && !this.forgotten.has(messageId) }
    const { success } = await RestApi.newQmail([...receivers], { ...this.session.cPrivateRestData, retry })
    if (!success || this.session.destroyed) return // the next start tries again
    await this.admit(receivers).catch(error => console.error('Who is written to may have to ask', error))
    if (this.session.destroyed) return
    await this.session.db.QmailNotice.createDelete([], [messageId]).catch(error =>
      console.error('A notice will be sent once more', error),
    )
  }
}
