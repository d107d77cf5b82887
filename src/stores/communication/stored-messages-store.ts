import { actionBound, observable } from 'mobx'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { desktopApi } from 'src/core/desktop-api'
import { Environment } from 'src/core/environment'
import { JobType } from 'src/core/job-enums'
import { KeyedQueue } from 'src/core/keyed-queue'
import { ComAccessStage, type LastEvent, MessageType } from 'src/core/message-enums'
import { ListType } from 'src/core/record-enums'
import { buildLastEvent } from 'src/storage/last-event'
import { sliceArrayToChunks } from 'src/storage/media/bytes'
import type { CallHistory, MessageRecord } from 'src/storage/records'
import { ContactsStore } from '../contacts/contacts-store'
import { SoundName } from '../media/sounds'
import { IncomingFiles } from '../transfer/incoming-files'
import type { DeliverStatusesMap, FromDevice, MessageContentPayload } from '../transfer/peer-messages'
import { bindId, renameFiles } from './bound-ids'
import { makeCallMessage } from './call-message'
import { MessageBookkeeping } from './message-bookkeeping'
import { getNotificationContentFromEvent } from './notice-text'
import { findRefusal, readReceivedContent } from './received-content'

const DAY_MS = 86_400_000

/** A message that is brought because another one links to it: where it is stored, and who says that it is so. */
export type Quotation = { id: string; speakerId: string }

/** What arrives from other devices, and the messages that this device writes by itself: calls and requests. */
export abstract class StoredMessagesStore extends MessageBookkeeping {
  readonly incomingFiles = new IncomingFiles(this._session.db)
  private readonly saving = new KeyedQueue()
  private readonly requesting = new KeyedQueue()
  /** Whose messages wait for room on the disk, and when the user was told. */
  private readonly toldOfWaiting = new Map<string, number>()

  /** 1 asks whether to index anew, 2 works, 3 tells that it is done. */
  @observable accessor oReindexingStep: 1 | 2 | 3 | null = null

  /**
   * When it is through, the message and the jobs that follow from it are stored. Content that isn't taken fails. Answers
   * the id under which the message is stored here.
   */
  @bind @log('saveMessageReceivedFromDevice') async saveMessageContentReceivedFromDevice(
    payload: MessageContentPayload,
    readStatus: boolean | undefined,
    deliverStatuses: DeliverStatusesMap | undefined,
    filesDirectories: ReadonlyMap<string, string>,
    fromDevice: FromDevice,
    quotation: Quotation | null = null,
  ): Promise<string> {
    const refusal = findRefusal(payload, fromDevice, this._root.settingsStore.oGeneralSettings.maxCharactersCount)
    if (refusal) throw new Error(`Message ${payload.message.id} is refused: ${refusal}`)
    await this.savePeople(payload, fromDevice)
    const ownId = this._session.userId
    const context = { ownId, now: this.getNow(), readStatus, deliverStatuses, filesDirectories, fromDevice }
    // In turn, whatever they bring: several may claim the same ids.
    return this.saving.run('', async () => {
      const content = await this.giveLocalIds(payload, quotation)
      await this.saveContent(content, readReceivedContent(content, context), fromDevice)
      return content.message.id
    })
  }

  private async savePeople({ message, receivers }: MessageContentPayload, fromDevice: FromDevice) {
    const { contactsStore, userId } = this._session
    if (!fromDevice.internal && (await contactsStore.isUnknownContact(fromDevice.userId))) {
      await contactsStore.getRemoteContact(fromDevice.userId)
    }
    const people = new Set([message.senderId, ...receivers.flatMap(({ contactId }) => contactId ?? [])])
    people.delete(userId)
    // Whom the back end has to be asked for is fetched a few at a time: there may be thousands.
    for (const group of sliceArrayToChunks([...people])) {
      await Promise.all(group.map(id => contactsStore.saveContact(id, true)))
    }
  }

  private async giveLocalIds(payload: MessageContentPayload, quotation: Quotation | null) {
    const { message, files } = payload
    const { findMessage, findLink } = this.messageIds
    const id = quotation?.id ?? (payload.child ? message.id : await findMessage(message.id, message.senderId))
    const linkedId = message.linkedId && (await findLink(message.linkedId, quotation?.speakerId ?? message.senderId))
    const ids = files.map(file => file.id)
    const takenIds = await this.db.File.read.takenIds(ids, id)
    const named = renameFiles({ eHtml: message.eHtml, files }, fileId =>
      takenIds.has(fileId) ? bindId(id, fileId) : fileId,
    )
    return { ...payload, message: { ...message, id, linkedId, eHtml: named.eHtml }, files: named.files }
  }

  private async saveContent(
    payload: MessageContentPayload,
    { message, chats, receivers, files }: ReturnType<typeof readReceivedContent>,
    fromDevice: FromDevice,
  ) {
    const stored = await this.db.Message.read.single(message.id)
    const isQuotation = !!stored?.child && !payload.child
    // An earlier run may have ended between the message and its jobs.
    if (stored && !isQuotation) return this.createFollowUpJobs(payload, fromDevice)
    if (!payload.child && (await this.isDeleted(message.id, payload.message.senderId))) return
    await this.saveMessage(message, chats, receivers, files, isQuotation)
    await this.createFollowUpJobs(payload, fromDevice)
    if (!fromDevice.internal && !payload.child) this.announce(message, files, fromDevice.userId)
  }

  /** A linked message travels with the one that links to it. */
  private async createFollowUpJobs({ child, message }: MessageContentPayload, fromDevice: FromDevice) {
    if (!child) await this.jobs.createJobsForReceivedMessagePart(message.id, fromDevice)
  }

  private announce(message: MessageRecord, files: Parameters<typeof buildLastEvent>[0]['files'], senderId: string) {
    this.playMessageSound()
    if (!Environment.isDesktopApp || !message.eHtml) return
    this.showNotice(buildLastEvent({ ...message, files }), senderId).catch(() => undefined)
  }

  /** The disk is full. Their devices try again and again; the user hears of it once a day. */
  async tellOfWaitingMessage(authorId: string): Promise<void> {
    const now = Date.now()
    if (now < (this.toldOfWaiting.get(authorId) ?? 0) + DAY_MS) return
    this.toldOfWaiting.set(authorId, now)
    if (authorId === this._session.userId) return BaseStore.emitError({ message: 'flash.errors.copies_wait_for_room' })
    const name = ContactsStore.getContactFullName(await this._session.contactsStore.getShortContact(authorId))
    BaseStore.emitError({ message: 'flash.errors.message_waits_for_room', options: { name } })
  }

  private playMessageSound() {
    const { oQmailUseAllSpeakers, cMultiDeviceSoundConfig, cSingleDeviceSoundConfig } = this._session.userSettingsStore
    const config = oQmailUseAllSpeakers ? cMultiDeviceSoundConfig : cSingleDeviceSoundConfig
    this._root.soundsStore.playSound(SoundName.MessageIn, config)
  }

  private async showNotice(event: LastEvent, senderId: string) {
    const sender = await this._session.contactsStore.getShortContact(senderId)
    const title = ContactsStore.getContactFullName(sender)
    await desktopApi.newChatMessage(this._session.userId, senderId, title, getNotificationContentFromEvent(event))
  }

  @bind
  @log('updateReceivedMessageStatuses', ['messageId', 'readStatus', 'deliverStatuses', 'fromDeviceId'])
  async updateReceivedMessageStatuses(
    messageId: string,
    readStatus: boolean | undefined,
    deliverStatuses: DeliverStatusesMap | undefined,
    fromDeviceId: string,
  ): Promise<void> {
    const message = await this.db.Message.read.single(messageId)
    // Deleted here, or still to come: then the copy brings its own statuses.
    if (!message || message.type === MessageType.Deleted) return
    if (readStatus !== undefined) await this.updateMessageRead(messageId, readStatus, true)
    if (deliverStatuses) {
      await this.takeBackDeliveries(messageId, deliverStatuses)
      await this.updateMessageReceiversStatuses(
        messageId,
        this.leaveOutOldNews(messageId, deliverStatuses, fromDeviceId),
      )
    }
    const isNews = readStatus !== undefined || deliverStatuses
    // The other devices hear of it from the one that keeps them in step.
    if (isNews && this._session.devicesStore?.cIsCurrentDeviceTransmitter) {
      await this.syncStatuses([messageId], [fromDeviceId])
    }
  }

  /** Whoever has not heard of a failure yet doesn't tell of another attempt. */
  private leaveOutOldNews(messageId: string, statuses: DeliverStatusesMap, deviceId: string): DeliverStatusesMap {
    if (!this.jobs.messageDeviceIndex.list(`${messageId}-${deviceId}`).length) return statuses
    return Object.fromEntries(Object.entries(statuses).filter(([, status]) => status !== null))
  }

  /** `remoteSenderId` is absent for the user's own call. */
  @bind
  @log('createCallMessage', ['callId', 'remoteSenderId', 'receiverId'])
  async createCallMessage(
    callId: string,
    remoteSenderId: string | undefined,
    receiverId: string,
    historyData: CallHistory,
    declined: boolean,
    merged: boolean,
    messageId?: string,
  ): Promise<void> {
    const now = Date.now()
    const call = { callId, remoteSenderId, receiverId, historyData, declined, merged, messageId }
    const message = makeCallMessage(call, this._session.userId, now)
    const chat = { contactId: remoteSenderId ?? receiverId, updatedAt: now, lastEvent: buildLastEvent(message) }
    const receiver = { messageId: message.id, contactId: receiverId, listType: ListType.To }
    await this.saveMessage(message, [chat], [receiver], [])
    await this.jobs.savePendingJobs(this.jobs.getSyncJobs(JobType.SyncQmailToInternalDevice, message.id))
  }

  // Requests for communication

  @bind @log('updateComRequests', ['userIds']) async updateComRequests(userIds: readonly string[]): Promise<void> {
    const created = await Promise.all(
      userIds.map(id =>
        this.requesting.run(id, async () => {
          if (await this.db.Message.read.hasComRequestByChatId(id)) return false
          await this._session.contactsStore.saveContact(id)
          await this.createComRequestMessage(id)
          return true
        }),
      ),
    )
    if (created.includes(true)) this.playMessageSound()
  }

  /** Each own device hears of the request itself and writes its own message: there is nothing to copy. */
  @bind @log('createComRequestMessage', ['userId']) async createComRequestMessage(userId: string): Promise<void> {
    const now = Date.now()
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
    const receiver = { messageId: message.id, contactId: this._session.userId, listType: ListType.To }
    await this.saveMessage(message, [chat], [receiver], [])
  }

  @bind @log('acceptComRequest', ['messageId', 'senderId']) async acceptComRequest(
    messageId: string,
    senderId: string,
  ): Promise<void> {
    await this.db.Message.update.caStageAccepted(messageId)
    const payload = { channel: this._session.userId, userId: senderId, answer: true }
    this._session.emitSocketMessage({ type: CommonSocketMessage.RequestComOut, payload })
    await this.jobs.savePendingJobs(this.jobs.getComAccessJobs(senderId))
    this.handleRequestAccepted(messageId, senderId)
  }

  /** Another device of the user has accepted. */
  @bind @log('updateComRequest', ['contactId']) async updateComRequest(contactId: string): Promise<void> {
    const request = await this.db.Message.read.comRequest(contactId)
    if (!request) return
    await this.db.Message.update.caStageAccepted(request.id)
    this.handleRequestAccepted(request.id, contactId)
  }

  private handleRequestAccepted(messageId: string, senderId: string) {
    this.tellContactBooks({ update: [senderId] })
    this._session.chatStore.handleAcceptComRequest(messageId)
  }

  // The search index

  @bind @log('requestReindexing') requestReindexing() {
    this.setReindexingStep(1)
  }
  @bind @log('cancelReindexing') cancelReindexing() {
    this.setReindexingStep(null)
  }

  @bind @log('reindexMessages') async reindexMessages(): Promise<void> {
    const { setIndexedText } = this._session.userSettingsStore
    if (!(await this.db.Message.read.hasAnyRow())) return setIndexedText(true)
    this.setReindexingStep(2)
    const { socketApi } = this._root
    socketApi.incrementRequestOffline() // nothing must arrive meanwhile
    try {
      await this.db.Message.reindex.fts()
    } catch (error) {
      this.setReindexingStep(null)
      throw error
    } finally {
      socketApi.decrementRequestOffline()
    }
    this.setReindexingStep(3)
    setIndexedText(true)
  }

  @actionBound @log('setReindexingStep', ['value']) setReindexingStep(value: 1 | 2 | 3 | null) {
    this.oReindexingStep = value
  }

  static readonly getNotificationContentFromEvent = getNotificationContentFromEvent
}
