import { actionBound, observable, observableRef, when } from 'mobx'
import type { ApiResult } from 'src/api/rest-core'
import { BaseStore } from 'src/core/base/base-store'
import { DeliverStatus } from 'src/core/records/message-enums'
import type { MessageReceiverRecord } from 'src/storage/records'
import { NEWS } from '../jobs/job-rules'
import { getServerTime } from '../server-time'
import type { SessionStore } from '../session/session-store'
import type { CommunicationEmail } from './communication-email'
import type { MessageRecords } from './message-records'
import { type OutgoingQmail, QmailStage } from './outbox'
import { readFileTiles } from './qmail-files'
import { getReceiversData, type SelectionData } from './selection-data'

const NO_ACCESS = 401
/** Something in between has waited in vain for the back end, which may still send the mail. */
const NO_ANSWER = 504
const DAY_MS = 86_400_000
const RETRY_MS = 30_000

type Outcome = Pick<MessageReceiverRecord, 'deliverTime' | 'deliverStatus'>

const NOTICES: Partial<Record<DeliverStatus, string>> = {
  [DeliverStatus.Failed]: 'flash.errors.email_not_sent',
  [DeliverStatus.Unknown]: 'flash.errors.email_unanswered',
}

/**
 * Brings stored messages to their mail addresses; nothing else waits for that. The back end is given each of them once:
 * where no answer comes, nobody knows whether the mail has left, and that is what the sender is told.
 */
export class QmailMails {
  @observableRef accessor oQmails: readonly OutgoingQmail[] = []
  /** Counts what mails may have waited for: files that have arrived, messages that were deleted. */
  @observable accessor oChanges = 0

  constructor(
    private readonly session: SessionStore,
    private readonly email: CommunicationEmail,
    private readonly records: MessageRecords,
    private readonly owner: {
      /** Answers whether the database knows how far each mail is. */
      saveStages: () => Promise<boolean>
      /** Nothing is left to do for this one. */
      onEnd: (qmail: OutgoingQmail) => unknown
    },
  ) {}

  @actionBound add(qmails: readonly OutgoingQmail[]) {
    this.oQmails = [...this.oQmails, ...qmails]
    for (const qmail of qmails) void this.begin(qmail)
  }

  /** What the disk refuses to tell is asked again: the next start may be weeks away. */
  private async begin(qmail: OutgoingQmail) {
    while (this.isWanted(qmail.id)) {
      try {
        return await this.bring(qmail)
      } catch (error) {
        console.error('A mail waits for the disk', error)
        await this.rest(qmail.id)
      }
    }
  }

  /** Messages with these ids were deleted. */
  @actionBound forget(ids: readonly string[]) {
    const gone = this.oQmails.filter(({ id }) => ids.includes(id))
    if (gone.length) this.oQmails = this.oQmails.filter(qmail => !gone.includes(qmail))
    this.lookAgain()
    gone.forEach(this.owner.onEnd)
  }

  /** False where none waits, or the back end may have it already. */
  stop(id: string): boolean {
    const isWaiting = this.oQmails.some(qmail => qmail.id === id && qmail.stage !== QmailStage.Unanswered)
    if (isWaiting) this.forget([id])
    return isWaiting
  }

  @actionBound lookAgain() {
    this.oChanges++
  }

  private isWanted(id: string): boolean {
    return !this.session.destroyed && this.oQmails.some(qmail => qmail.id === id)
  }

  @actionBound private setStage(id: string, stage: QmailStage) {
    this.oQmails = this.oQmails.map(qmail => (qmail.id === id ? { ...qmail, stage } : qmail))
  }

  private async bring(qmail: OutgoingQmail) {
    const { id } = qmail
    const receivers = await this.session.db.MessageReceiver.read.byMessageId(id)
    const isWaiting = receivers.some(({ email, deliverTime, deliverStatus }) => email && !deliverTime && !deliverStatus)
    if (isWaiting) {
      const addressees = getReceiversData(receivers)
      const outcome = await this.send(qmail, addressees).catch((error): Outcome => {
        console.error('A mail was not composed', error)
        return { deliverStatus: DeliverStatus.Failed }
      })
      if (outcome && this.isWanted(id)) await this.note(id, addressees, outcome)
    }
    if (!this.isWanted(id)) return
    this.forget([id])
  }

  /** Null when it is not to be sent any more. */
  private async send(qmail: OutgoingQmail, addressees: SelectionData): Promise<Outcome | null> {
    const { id, content, urlToFileInput, linkedId } = qmail
    if (qmail.stage === QmailStage.Unanswered) return { deliverStatus: DeliverStatus.Unknown }
    const { socketApi } = this.session._root
    const email = { html: content, linkedId, ...readFileTiles(content, urlToFileInput) }
    for (;;) {
      if (linkedId) await this.waitForFiles(id, linkedId)
      await when(() => !this.isWanted(id) || socketApi.oIsConnected)
      const { oToken } = this.session
      const result = await this.email.send(addressees, email, () => this.mayLeave(id))
      if (!result) return null
      if (result.code !== NO_ACCESS) return this.describe(result)
      this.setStage(id, QmailStage.Mailing)
      await when(() => !this.isWanted(id) || this.session.oToken !== oToken) // the user has signed in anew
    }
  }

  private describe({ success, code }: ApiResult): Outcome {
    if (success) return { deliverTime: getServerTime(this.session) }
    return { deliverStatus: code && code !== NO_ANSWER ? DeliverStatus.Failed : DeliverStatus.Unknown }
  }

  /** From now on the back end may have it. Unless that is stored, the next start would send it a second time. */
  private async mayLeave(id: string): Promise<boolean> {
    this.setStage(id, QmailStage.Unanswered)
    while (this.isWanted(id) && !(await this.owner.saveStages())) await this.rest(id)
    return this.isWanted(id) && !(await this.records.hasDeletedOwn(id)) && this.isWanted(id)
  }

  /** Before the disk is asked again. */
  private async rest(id: string) {
    await when(() => !this.isWanted(id), { timeout: RETRY_MS }).catch(() => undefined)
  }

  /** What is passed on may still be on its way to this device. It is waited for as long as for a receiver. */
  private async waitForFiles(id: string, linkedId: string) {
    const { db, userSettingsStore } = this.session
    const message = await db.Message.read.single(id)
    const endsAt = (message?.createdAt ?? 0) + userSettingsStore.oExternalJobTimeout
    while (this.isWanted(id)) {
      const { oChanges } = this
      const files = await db.File.read.byMessageId(linkedId)
      const areHere = await Promise.all(files.map(file => db.hasFile(file)))
      if (areHere.every(Boolean)) return
      const remaining = endsAt - getServerTime(this.session)
      if (remaining <= 0) throw new Error('What the mail passes on has not arrived')
      const hasChanged = when(() => this.oChanges !== oChanges, { timeout: Math.min(remaining, DAY_MS) })
      await hasChanged.catch(() => undefined)
    }
  }

  /** Nobody else knows it: what the disk refuses is tried again. */
  private async note(id: string, { emailsLists }: SelectionData, outcome: Outcome) {
    const addresses = [...emailsLists.values()].flat()
    const message = outcome.deliverStatus && NOTICES[outcome.deliverStatus]
    if (message) BaseStore.emitError({ message, options: { addresses: addresses.join(', ') } })
    while (this.isWanted(id)) {
      try {
        return await this.store(id, addresses, outcome)
      } catch (error) {
        console.error('What has become of a mail was not stored', error)
        await this.rest(id)
      }
    }
  }

  private async store(id: string, addresses: readonly string[], outcome: Outcome) {
    const { db, chatStore, devicesStore, jobsManagerStore } = this.session
    const { getSyncJobs, registry, savePendingJobs } = jobsManagerStore
    // The copies on the user's other devices may have left before; to the one that delivers, at this very moment.
    const delivererId = devicesStore?.cMyTransmitDevice?.deviceId
    // First: nobody would tell those devices after the next start. No job starts before there is something to tell.
    await registry.whileBusy(async () => {
      await savePendingJobs(getSyncJobs(NEWS, id, undefined, undefined, delivererId))
      await db.MessageReceiver.update.emails(id, outcome)
    })
    for (const address of addresses) chatStore.handleUpdateMessageReceiverStatuses(id, address, outcome)
  }
}
