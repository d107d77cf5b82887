import { makeTraceId } from 'src/core/base/base-store'
import { bind, log, logAs } from 'src/core/base/decorators'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { ThumbKind } from 'src/core/media/file-types'
import { JobType } from 'src/core/records/job-enums'
import { MessageType } from 'src/core/records/message-enums'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import type { ChatRecord, FileRecord, Job, TextName } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { getServerTime } from '../server-time'
import type { DeliverStatusesMap, FromDevice, MessageContentPayload } from '../transfer/peer-messages'
import { bindId, getTextDigest, renameFiles } from './bound-ids'
import { isWithoutTalk } from './call-message'
import type { MessageAnnouncer } from './message-announcer'
import type { MessageDeliveries } from './message-deliveries'
import type { MessageIds } from './message-ids'
import type { MessageRecords } from './message-records'
import type { ReadMarks } from './read-marks'
import { type FilesDirectories, findRefusal, listPlaces, readReceivedContent } from './received-content'

const LATE_COPY_MS = 60_000
const SIDE_BY_SIDE = 5

/** A message that is brought because another one links to it: where it is stored, who says so, and which text was named. */
export type Quotation = { id: string; speakerId: string; text?: TextName }

/** What the user holds may show the picture of whoever has sent it, with which their own message must not leave. */
const awaitPreview = (file: FileRecord): FileRecord =>
  file.dir && file.thumb === ThumbKind.Thumb ? { ...file, thumb: ThumbKind.Awaited } : file

type Needs = '_root' | 'db' | 'userId' | 'contactsStore' | 'devicesStore' | 'jobsManagerStore'
type Parts = {
  records: MessageRecords
  ids: MessageIds
  deliveries: MessageDeliveries
  readMarks: ReadMarks
  announcer: MessageAnnouncer
}

/** Stores what arrives from other devices: messages, and what has become of them. */
export class ReceivedMessages {
  readonly _id = makeTraceId('ReceivedMessages')
  private readonly saving = new KeyedQueue()

  constructor(
    private readonly session: Pick<SessionStore, Needs>,
    private readonly parts: Parts,
  ) {}

  /**
   * When it is through, the message and the jobs that follow from it are stored. Content that isn't taken fails. Answers
   * the id under which the message is stored here.
   */
  @bind @logAs('saveMessageReceivedFromDevice') async saveMessageContentReceivedFromDevice(
    payload: MessageContentPayload,
    readStatus: boolean | undefined,
    deliverStatuses: DeliverStatusesMap | undefined,
    filesDirectories: FilesDirectories,
    fromDevice: FromDevice,
    quotation: Quotation | null = null,
  ): Promise<string> {
    const refusal = findRefusal(
      payload,
      fromDevice,
      this.session._root.settingsStore.oGeneralSettings.maxCharactersCount,
      this.session.userId,
    )
    if (refusal) throw new Error(`Message ${payload.message.id} is refused: ${refusal}`)
    const ownId = this.session.userId
    const context = {
      ownId,
      now: getServerTime(this.session),
      readStatus,
      deliverStatuses,
      filesDirectories,
      fromDevice,
    }
    // In turn, whatever they bring: several may claim the same ids.
    return this.saving.run('', async () => {
      const content = await this.giveLocalIds(payload, quotation)
      await this.saveContent(content, readReceivedContent(content, context), context)
      return content.message.id
    })
  }

  /** Until all that has come by now is stored, with its jobs. */
  @bind awaitReceived(): Promise<void> {
    return this.saving.run('', async () => undefined)
  }

  /**
   * With whom the user has a chat by it, a few at a time: there may be thousands. Others who got it are asked for when
   * they are shown: else each of a thousand receivers would ask for all the others.
   */
  private renewPeople(chats: readonly ChatRecord[]) {
    const { saveContact } = this.session.contactsStore
    const renew = ({ contactId }: ChatRecord) => saveContact(contactId, true).catch(() => undefined)
    void workSideBySide(chats, SIDE_BY_SIDE, renew)
  }

  private async giveLocalIds(payload: MessageContentPayload, quotation: Quotation | null) {
    const { message, files, linked } = payload
    const { findMessage, findLink } = this.parts.ids
    const digest = await getTextDigest(message, files)
    const { text } = quotation ?? {}
    if (text && (text.senderId !== message.senderId || text.digest !== digest))
      throw new Error('Another text was quoted')
    const id = quotation?.id ?? (payload.child ? message.id : await findMessage(message.id, message.senderId, digest))
    const speakerId = quotation?.speakerId ?? message.senderId
    const linkedId = message.linkedId && (await findLink(message.linkedId, speakerId, id, linked))
    const ids = files.map(file => file.id)
    const takenIds = await this.session.db.File.read.takenIds(ids, id)
    const named = renameFiles({ eHtml: message.eHtml, files }, fileId =>
      takenIds.has(fileId) ? bindId(id, fileId) : fileId,
    )
    // No app writes a place that isn't renamed with its file: here it would show nothing, or the file of another one.
    if (takenIds.size && listPlaces(named.eHtml, named.files) !== listPlaces(message.eHtml, files))
      throw new Error('A file would leave its place')
    return { ...payload, message: { ...message, id, linkedId, eHtml: named.eHtml }, files: named.files }
  }

  private async saveContent(
    payload: MessageContentPayload,
    { message, chats, receivers, files }: ReturnType<typeof readReceivedContent>,
    { fromDevice, readStatus, deliverStatuses }: Parameters<typeof readReceivedContent>[1],
  ) {
    const stored = await this.session.db.Message.read.single(message.id)
    const isQuotation = !!stored?.child && !payload.child
    const isTalk = fromDevice.internal && !payload.child && !!message.cDuration && !!stored && isWithoutTalk(stored)
    // An earlier run may have ended between the message and its jobs.
    if (stored && !isQuotation && !isTalk) {
      // Another device was faster, and may have known less of its delivery.
      if (fromDevice.internal && !payload.child)
        await this.updateReceivedMessageStatuses(
          message.id,
          readStatus || undefined,
          deliverStatuses,
          fromDevice.deviceId,
        )
      return this.createFollowUpJobs(payload, fromDevice)
    }
    if (!payload.child && (await this.parts.records.isDeleted(message.id, payload.message.senderId))) return
    const named = payload.child || message.senderId ? files : files.map(awaitPreview)
    await this.parts.records.saveMessage(message, chats, receivers, named, isQuotation)
    this.renewPeople(chats)
    if (fromDevice.internal && message.savedAt - message.createdAt > LATE_COPY_MS) await this.showNewest(chats)
    // Before its jobs: where these fail it comes again, and is no news then.
    if (!fromDevice.internal && !payload.child) this.parts.announcer.announce(message, files, fromDevice.userId)
    await this.createFollowUpJobs(payload, fromDevice)
  }

  /** A copy may come days after newer messages. */
  private async showNewest(chats: readonly ChatRecord[]) {
    const ids = chats.map(({ contactId }) => contactId)
    for (const id of ids) await this.session.db.Chat.update.messagePreview(id, this.session.userId)
    this.parts.records.tellContactBooks({ update: ids })
  }

  /** A linked message travels with the one that links to it. */
  private async createFollowUpJobs({ child, message }: MessageContentPayload, fromDevice: FromDevice) {
    if (!child) await this.session.jobsManagerStore.createJobsForReceivedMessagePart(message.id, fromDevice)
  }

  @bind
  @log('messageId', 'readStatus', 'deliverStatuses', 'fromDeviceId')
  async updateReceivedMessageStatuses(
    messageId: string,
    readStatus: boolean | undefined,
    deliverStatuses: DeliverStatusesMap | undefined,
    fromDeviceId: string,
  ): Promise<void> {
    if (deliverStatuses) await this.session.jobsManagerStore.jobsRead
    const message = await this.session.db.Message.read.single(messageId)
    // Deleted here, or still to come: then the copy brings its own statuses.
    if (!message || message.type === MessageType.Deleted) return
    if (readStatus !== undefined) await this.parts.readMarks.updateMessageRead(messageId, readStatus, true)
    if (deliverStatuses) {
      await this.parts.deliveries.handleUnknownReceivers(messageId, deliverStatuses, fromDeviceId)
      await this.parts.deliveries.updateMessageReceiversStatuses(
        messageId,
        this.leaveOutOldNews(messageId, deliverStatuses, fromDeviceId),
        fromDeviceId,
      )
    }
    const isNews = readStatus !== undefined || deliverStatuses
    // The other devices hear of it from the one that keeps them in step.
    if (isNews && this.session.devicesStore?.cIsCurrentDeviceTransmitter) {
      await this.parts.readMarks.tellDevices([messageId], [fromDeviceId])
    }
  }

  /**
   * Whoever has not heard of a failure yet doesn't tell of another attempt; nor of a failure before the last attempt. Where
   * one device delivers for the others, it tells of each attempt itself.
   */
  private leaveOutOldNews(messageId: string, statuses: DeliverStatusesMap, deviceId: string): DeliverStatusesMap {
    const { messageDeviceIndex, messageReceiverIndex } = this.session.jobsManagerStore
    const untold = messageDeviceIndex.list(`${messageId}-${deviceId}`)
    const delivererId = this.session.devicesStore?.cMyOnlineTransmitDevice?.deviceId ?? deviceId
    if (!untold.length && delivererId === deviceId) return statuses
    // Its copy is made together with the first attempt.
    const isEarlier = (job: Job) =>
      untold.every(
        ({ createdAt, type }) => job.createdAt < createdAt + Number(type === JobType.SyncQmailToInternalDevice),
      )
    const isNews = ([receiverId, status]: [string, number | null | false]) =>
      typeof status === 'number' ||
      (status === false &&
        messageReceiverIndex.list(`${messageId}-${receiverId}`).every(job => job.failed || isEarlier(job)))
    return Object.fromEntries(Object.entries(statuses).filter(isNews))
  }
}
