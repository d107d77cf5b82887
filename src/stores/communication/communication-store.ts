import { actionBound, computed, observable, observableRef, reaction, runInAction, when } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { ComposedStore } from 'src/core/base/composed-store'
import { bind, log } from 'src/core/base/decorators'
import { SMALL_BASE64 } from 'src/core/media/file-types'
import { ListType } from 'src/core/records/record-enums'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { IncomingFiles } from '../transfer/incoming-files'
import { CallMessages } from './call-messages'
import { ComRequests } from './com-requests'
import { CommunicationEmail } from './communication-email'
import { DeletedMessages } from './deleted-messages'
import { getGridResolution } from './grid-resolution'
import { MessageAnnouncer } from './message-announcer'
import { MessageDeletion } from './message-deletion'
import { MessageDeliveries } from './message-deliveries'
import { MessageIds } from './message-ids'
import { MessageRecords } from './message-records'
import { getNotificationContentFromEvent } from './notice-text'
import { Outbox, type OutgoingQmail, QmailStage } from './outbox'
import { ContentError } from './qmail-contents'
import { QmailCreation } from './qmail-creation'
import { pickAttachedFiles } from './qmail-files'
import { QmailMails } from './qmail-mails'
import { QmailNotices } from './qmail-notices'
import { ReadMarks } from './read-marks'
import { ReceivedMessages } from './received-messages'
import { Reindexing } from './reindexing'
import { ReturnedQmails } from './returned-qmails'
import { getSelectionData, type SelectionData, withoutContacts } from './selection-data'
import { findSeriesFault } from '../editor/series-tiles'
import { getSendingProgress, sumSizes } from './size-check'

export type { OutgoingQmail } from './outbox'

/** With more the user is asked whether they shall see each other. */
const MAX_SEEN_RECEIVERS = 10
const OUTBOX_RETRY_MS = 30_000
const NOT_SENT = { id: 'not-sent-yet', message: 'flash.warnings.not_sent_yet', flash: true, timeout: 10_000 }

/**
 * Takes what the user has composed and sees to it that it is stored and sent. From the press of the button on it lies in
 * the outbox, until it is stored or the composer has it back.
 */
export class CommunicationStore extends ComposedStore<{ root: RootStore; session: SessionStore }> {
  static readonly getGridResolution = getGridResolution
  static readonly getNotificationContentFromEvent = getNotificationContentFromEvent
  static readonly SMALL_BASE64 = SMALL_BASE64

  readonly _root = this.given.root
  readonly _session = this.given.session

  /** The question about many addressees who see each other is open; the next attempt doesn't ask again. */
  @observable accessor oToListWarning = false
  @observable accessor oIsCreatingMessage = false
  @observableRef accessor oSendingMessage: { showInfo: boolean; showLoader: boolean } | null = null
  /** Oldest first; the first one stays until it is stored. */
  @observableRef accessor oSendingQueue: readonly OutgoingQmail[] = []
  /** What the last run has left is in the queue. */
  @observable accessor oIsInitialized = false

  private readonly outbox = new Outbox(this._session.db)
  private outboxTimer: ReturnType<typeof setTimeout> | undefined
  private readonly deletedMessages = new DeletedMessages(this._session.db, this._session.userId)
  readonly messageIds = new MessageIds(this._session, this.deletedMessages)
  readonly incomingFiles = new IncomingFiles(this._session.db, () => this.mails.lookAgain())

  readonly records = new MessageRecords(this._session, this.deletedMessages)
  readonly saveMessage = this.records.saveMessage

  readonly deliveries = new MessageDeliveries(this._session, id => this.mails.stop(id))
  readonly updateMessageReceiversStatuses = this.deliveries.updateMessageReceiversStatuses
  readonly updateMessageReceiversDelegated = this.deliveries.updateMessageReceiversDelegated
  readonly updateMessageReceiverDeliverTime = this.deliveries.updateMessageReceiverDeliverTime
  readonly updateMessageReceiverDeliverDuration = this.deliveries.updateMessageReceiverDeliverDuration

  private readonly readMarks = new ReadMarks(this._session, this.records)
  readonly updateMessageRead = this.readMarks.updateMessageRead
  readonly readAllMessages = this.readMarks.readAllMessages
  readonly takeReadMarks = this.readMarks.takeReadMarks

  readonly deletion = new MessageDeletion(this._session, this.records, this.deletedMessages, ids => this.forget(ids))
  readonly deleteMessage = this.deletion.deleteMessage
  readonly setDeleteChatHistoryModal = this.deletion.setDeleteChatHistoryModal
  readonly confirmDeleteChatHistory = this.deletion.confirmDeleteChatHistory
  readonly cancelDeleteChatHistory = this.deletion.cancelDeleteChatHistory

  readonly announcer = new MessageAnnouncer(this._session)

  private readonly received = new ReceivedMessages(this._session, {
    ids: this.messageIds,
    records: this.records,
    deliveries: this.deliveries,
    readMarks: this.readMarks,
    announcer: this.announcer,
  })
  readonly saveMessageContentReceivedFromDevice = this.received.saveMessageContentReceivedFromDevice
  readonly updateReceivedMessageStatuses = this.received.updateReceivedMessageStatuses
  readonly awaitReceived = this.received.awaitReceived

  private readonly comRequests = new ComRequests(this._session, this.records, this.announcer)
  readonly updateComRequests = this.comRequests.updateComRequests
  readonly settleComRequests = this.comRequests.settleComRequests
  readonly createComRequestMessage = this.comRequests.createComRequestMessage
  readonly acceptComRequest = this.comRequests.acceptComRequest
  readonly admit = this.comRequests.admit
  readonly updateComRequest = this.comRequests.updateComRequest

  readonly createCallMessage = new CallMessages(this._session, this.records).createCallMessage

  private readonly reindexing = new Reindexing(this._session)
  readonly requestReindexing = this.reindexing.requestReindexing
  readonly cancelReindexing = this.reindexing.cancelReindexing
  readonly reindexMessages = this.reindexing.reindexMessages
  readonly setReindexingStep = this.reindexing.setReindexingStep

  private readonly notices = new QmailNotices(this._session, this.admit)
  readonly _communicationEmailStore = new CommunicationEmail(this._session)
  private readonly creation = new QmailCreation(this._session, this.records, this.notices, this.messageIds.nameText)
  readonly createQmail = this.creation.createQmail
  readonly getFilesSizeLimit = this.creation.getFilesSizeLimit
  readonly validateBlobsSize = this.creation.validateBlobsSize
  readonly returned = new ReturnedQmails(this._session)
  private readonly mails = new QmailMails(this._session, this._communicationEmailStore, this.records, {
    saveStages: () => this.saveOutbox(),
    onEnd: qmail => this.releaseFiles(qmail),
  })

  constructor(root: RootStore, session: SessionStore) {
    super('Communication', { root, session })
    this.setupReactions(
      reaction(
        () => this.cUnsentQmails,
        () => void this.saveOutbox(),
      ),
      reaction(
        () => this.cCanTakeNextMessage,
        canTake => canTake && void this.createOutgoingMessage(),
      ),
      ...this.returned.react(),
    )
  }

  get hasUnreadQmails() {
    return this.outbox.hasUnread
  }
  get oReindexingStep() {
    return this.reindexing.oReindexingStep
  }
  get oDeleteChatHistoryModal() {
    return this.deletion.oDeleteChatHistoryModal
  }

  @computed get cCanTakeNextMessage(): boolean {
    return this.oIsInitialized && !this.oIsCreatingMessage && this.oSendingQueue.length > 0
  }
  @computed get cUnsentQmails(): readonly OutgoingQmail[] {
    return [...this.oSendingQueue, ...this.mails.oQmails, ...this.returned.cStored]
  }
  @computed get cGridResolution() {
    const { oChatGridSize, oChatGridLayout } = this._session.userSettingsStore
    return getGridResolution(oChatGridSize, oChatGridLayout)
  }

  /** Goes on with what was on its way when the app ended. Stored jobs must be known by then. */
  @bind @log() async initialize(): Promise<void> {
    const [left] = await Promise.all([
      this.outbox.load().catch(error => {
        console.error('The outbox could not be read', error)
        return []
      }),
      this.notices.resume().catch(error => console.error('Notices of messages could not be read', error)),
    ])
    const isWaiting = ({ stage = QmailStage.Waiting }: OutgoingQmail) => stage === QmailStage.Waiting
    const isMailed = ({ stage }: OutgoingQmail) => stage === QmailStage.Mailing || stage === QmailStage.Unanswered
    runInAction(() => {
      this.outbox.adopt(left)
      this.oSendingQueue = [...left.filter(isWaiting), ...this.oSendingQueue]
      this.mails.add(left.filter(isMailed))
      this.returned.add(left.filter(qmail => !isWaiting(qmail) && !isMailed(qmail)))
      this.oIsInitialized = true
    })
    void this.readMarks.tellNews()
  }

  /**
   * What the disk refuses is tried again at once, and then until it is stored: else the next start would know nothing of a
   * message, or send one of which somebody has read that it is not sent. False where it is not stored yet.
   */
  private async saveOutbox(list = () => this.cUnsentQmails): Promise<boolean> {
    const save = () => this.outbox.save(list())
    try {
      await save().catch(save)
      return true
    } catch (error) {
      console.error('The outbox was not stored', error)
      clearTimeout(this.outboxTimer)
      this.outboxTimer = setTimeout(() => !this.destroyed && void this.saveOutbox(), OUTBOX_RETRY_MS)
      return false
    }
  }

  /** They are deleted: nothing of them leaves any more. */
  @actionBound private forget(ids: readonly string[]) {
    if (this.oSendingQueue.some(({ id }) => ids.includes(id)))
      this.oSendingQueue = this.oSendingQueue.filter(({ id }) => !ids.includes(id))
    this.mails.forget(ids)
    this.notices.forget(ids)
  }

  /**
   * Takes content, files, addressees and the linked message in one go: whatever the user does next belongs to another
   * message. False when nothing was taken.
   */
  @actionBound
  @log('invitation')
  async queueOutgoingQmailCreation(invitation = false): Promise<boolean> {
    const { chatStore, draftAddressees, editorStore, selectionStore } = this._session
    editorStore.updateContent()
    if (!chatStore.cCanSendMessage) return false
    if (editorStore.cHasLoadingTasks) {
      BaseStore.removeNotification(NOT_SENT.id)
      BaseStore.emitWarning(NOT_SENT)
      return false
    }
    if (editorStore.cIsEmpty) return false
    if (draftAddressees?.askWhetherMeant()) return false

    const selectionData = this.getSelectionData([])
    const seen = [...selectionStore.oParticipants.values()].filter(({ listType }) => listType !== ListType.Bcc)
    this.oToListWarning = !this.oToListWarning && seen.length > MAX_SEEN_RECEIVERS
    if (this.oToListWarning) return false

    if (!editorStore.isContentValid()) {
      const limit = this._root.settingsStore.oGeneralSettings.maxCharactersCount
      BaseStore.emitError({ message: 'flash.errors.max_character_limit', options: { limit } })
      return false
    }
    const { oContent: content, _editorFilesStore } = editorStore
    const fault = findSeriesFault(content, _editorFilesStore.urlToFileInput)
    if (fault) {
      BaseStore.emitError(fault)
      return false
    }
    const urlToFileInput = pickAttachedFiles(content, _editorFilesStore.urlToFileInput)
    if (!this.validateBlobsSize(urlToFileInput, selectionData)) return false

    this.oSendingMessage = getSendingProgress(sumSizes(urlToFileInput.values()))
    const linkedId = chatStore.oLinkedMessage?.data.id
    const qmail = { id: crypto.randomUUID(), linkedId, content, urlToFileInput, selectionData, invitation }
    this.oSendingQueue = [...this.oSendingQueue, qmail]
    this.returned.setInComposer(null)
    chatStore.unlinkMessage()
    editorStore.reset(true)
    if (!chatStore.oResults) selectionStore.activateBlankMode()
    return true
  }

  getSelectionData(deletedIds: readonly string[]): SelectionData {
    return withoutContacts(getSelectionData(this._session.selectionStore.oParticipants.values()), deletedIds)
  }

  /** Stores the oldest one of the queue. The next one doesn't wait for its mail. */
  @bind @log() async createOutgoingMessage(): Promise<void> {
    const [qmail] = this.oSendingQueue
    this.setIsCreatingMessage(true)
    const isStored = await this.storeQmail(qmail)
    if (this.destroyed) return // the next start goes on with it
    const isMailed = isStored && qmail.selectionData.hasEmails && this.oSendingQueue.includes(qmail)
    const returned = { ...qmail, stage: QmailStage.Returned }
    if (!isStored) {
      // Before anybody reads that it was not sent: else it would leave after the next start.
      await this.saveOutbox(() => this.cUnsentQmails.map(other => (other.id === qmail.id ? returned : other)))
      if (this.destroyed) return
    }
    runInAction(() => {
      this.oSendingQueue = this.oSendingQueue.filter(({ id }) => id !== qmail.id)
      if (isMailed) this.mails.add([{ ...qmail, stage: QmailStage.Mailing }])
      if (!isStored) this.returned.add([returned])
      this.oSendingMessage = null
      this.oIsCreatingMessage = false
    })
    if (isStored && !isMailed) await this.releaseFiles(qmail)
  }

  /** Nothing needs what the composer has kept of it. */
  private async releaseFiles({ urlToFileInput }: OutgoingQmail) {
    const { clearTrash, revokeUrls } = this._session.editorStore._editorFilesStore
    revokeUrls(urlToFileInput)
    await clearTrash().catch(error => console.error('Files of the composer remain', error))
  }

  /**
   * For messages that nobody writes, such as those that a machine sends: the composer never sees them. False when it was
   * not stored.
   */
  @bind @log() async sendUnattended(qmail: OutgoingQmail): Promise<boolean> {
    // What people have written goes first. Of several that have waited, one goes on.
    const mayBegin = () =>
      this.destroyed || (this.oIsInitialized && !this.oIsCreatingMessage && !this.oSendingQueue.length)
    while (!mayBegin()) await when(mayBegin)
    if (this.destroyed) return false
    this.setIsCreatingMessage(true)
    try {
      return await this.storeQmail(qmail)
    } finally {
      this.setIsCreatingMessage(false)
    }
  }

  /** Also true when it was deleted since: nothing is left to do for it. */
  private async storeQmail(qmail: OutgoingQmail): Promise<boolean> {
    try {
      if (await this.records.hasDeletedOwn(qmail.id)) return true
      // The last run may have ended right after this.
      const isThere = (await this._session.db.Message.read.single(qmail.id)) !== null
      if (!isThere && !(await this.createQmail(qmail))) return false
    } catch (error) {
      console.error('A message was not stored', error)
      const fault =
        error instanceof ContentError
          ? { message: 'flash.errors.file_not_attached', options: { name: error.fileName } }
          : { message: 'flash.errors.read_file_error' }
      if (!this.destroyed) BaseStore.emitError(fault)
      return false
    }
    await this.creation.announceQmail(qmail.id).catch(error => console.error('A message was not announced', error))
    return true
  }

  @actionBound @log('value') setToListWarning(value: boolean) {
    this.oToListWarning = value
  }
  @actionBound @log('value') setIsCreatingMessage(value: boolean) {
    this.oIsCreatingMessage = value
  }

  @bind override destroy() {
    super.destroy()
    this.mails.lookAgain()
    this._communicationEmailStore.destroy()
  }
}
