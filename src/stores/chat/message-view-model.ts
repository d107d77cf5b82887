/*
 * Holds what the chat shows of one stored message and loads most of it after construction. The
 * constructor settles what the record alone can tell; loading then reads content, sender,
 * receivers and call participants side by side and publishes them in one action, which makes the
 * message ready. Names of strangers and the messages it answers follow later and hold nothing up.
 * Thread, answers and deletion are left to three helpers, whose functions are offered as fields of
 * the message. Later changes come in through the setters, and `destroy` takes the message and its
 * files out of the registration.
 */
import { actionBound, computed, observable, observableRef } from 'mobx'
import { getTextScale } from 'src/core/theme/appearance'
import { BaseStore } from 'src/core/base/base-store'
import { bind } from 'src/core/base/decorators'
import { formatDateTime } from 'src/core/language/formatters'
import { loosenAddresses } from 'src/core/html/fit-page'
import { keepNumbersWhole } from 'src/core/html/whole-numbers'
import { JobType } from 'src/core/records/job-enums'
import { ComAccessStage, MessageType } from 'src/core/records/message-enums'
import { getNow } from 'src/core/time/now'
import { getLocalTimezone } from 'src/core/time/time-zones'
import { ViewerSourceOrigin } from 'src/core/viewer/viewer-sources'
import type { MessageReceiverRecord, MessageRecord, ReceiverStatus, ShortContact } from 'src/storage/records'
import { SELF_MESSAGE_PREFIX } from '../communication/qmail-rows'
import { type Participant, ParticipantType } from '../selection/participants'
import type { SessionStore } from '../session/session-store'
import { getChatSource } from '../viewer/sources/chat-sources'
import { createContentElement } from './clean-content'
import { DeletionQuestion } from './deletion-question'
import { MessageAnswers } from './message-answers'
import { findFilePlaces, findLinks, findPhrase, type LinkEntry } from './message-content'
import { MessageFileViewModel } from './message-file-view-model'
import {
  askForStrangers,
  type CallParticipants,
  getStranger,
  loadParticipants,
  loadReceivers,
  nameStrangers,
  RECEIVERS_SHOWN_MAX,
  type ReceiversLists,
} from './message-people'
import { getDayTitle, isCompleted, isDelegated, isFailed, isUnknown, mergeReceiverStatus } from './message-state'
import { MessageThread } from './message-thread'

/**
 * Set as one object, so whoever reads `oDetails` finds either nothing or all of it. `contentEl` is
 * null for a message without HTML.
 */
export type MessageDetails = {
  contentEl: HTMLElement | null
  sender: ShortContact | null
  receiversLists: ReceiversLists
  participants: CallParticipants
}

/** How a shown message reports itself to the store that finds it again by its id, its files and what it waits for. */
export type MessageRegistration = {
  /**
   * With `add` false the entry is taken out again. This class itself calls `message` only with
   * false, when it is destroyed.
   */
  message(add: boolean, message: MessageViewModel): void
  file(add: boolean, hash: string, message: MessageViewModel): void
  absentChild(add: boolean, messageId: string, message: MessageViewModel): void
}

/** Surely more than fits into a collapsed message. */
const LONG_CONTENT = 1000
/**
 * Counts elements, not characters, and needs no layout: 1000 elements are not long, 1001 are.
 */
const isLong = (content: HTMLElement) => content.getElementsByTagName('*').length > LONG_CONTENT

/** One stored message as the chat shows it, and what can be done with it. */
export class MessageViewModel extends BaseStore {
  /**
   * `read` and `caStage` are left out because they change while the message is shown and live in
   * `oRead` and `oCaStage`. The rest is not observable.
   */
  readonly data: Omit<MessageRecord, 'read' | 'caStage'>
  /**
   * A note to oneself has no sender either; only the prefix of its id tells it from a sent
   * message.
   */
  readonly isOutgoing: boolean
  /** Stored within the grace period after it was written. */
  readonly receivedInTime: boolean
  /**
   * One message can hold the same content twice, so a hash leads to a set of files.
   */
  readonly hashIndex = new Map<string, Set<MessageFileViewModel>>()
  /**
   * Kept after it has settled, so later callers get the same promise and a failed loading is not
   * tried again.
   */
  private initializing: Promise<void> | null = null
  /** The user has marked it so: looking at it doesn't make it read, until the chat is opened again. */
  isKeptUnread = false

  @observable accessor oRead: boolean
  /**
   * Null for every type but `ComAccess`, whatever the record holds.
   */
  @observable accessor oCaStage: ComAccessStage | null
  @observable accessor oIsContentOpened: boolean
  @observable accessor oIsInScreen = false
  /**
   * Observed by reference: it holds a DOM element, and a change inside the object would be noticed
   * by nobody. Replace it whole. The same goes for the maps below.
   */
  @observableRef accessor oDetails: MessageDetails | null = null
  @observableRef accessor oFilesMap: ReadonlyMap<string, MessageFileViewModel> = new Map()
  @observableRef accessor oLinksMap: ReadonlyMap<string, LinkEntry> = new Map()
  @observable accessor oSending: boolean
  @observableRef accessor oDeliverStatuses: ReadonlyMap<string, ReceiverStatus> = new Map()
  @observable accessor oVisible = true
  @observable accessor oIsContentCollapsable = false
  /** What is stored of it can't be read here; newer devices may know more types. */
  @observable accessor oIsDamaged: boolean

  /**
   * Messages that this one answers are made as children: without a chat id, with the same
   * registration and with this message as parent. The callback reads the session only when it
   * runs, not while the fields are being set up.
   */
  private readonly thread = new MessageThread(
    this,
    (record, { data }) =>
      new MessageViewModel(null, record, this._session, this.registration, true, false, this, data.linked?.looks),
  )
  /**
   * Taken off the helper and called on this object, so `MessageThread` has to bind them itself.
   * The helper must stay declared above its aliases, as fields are set in order.
   */
  readonly loadChildren = this.thread.load
  readonly loadAbsentChildren = this.thread.loadAbsent
  readonly toggleThreadOpened = this.thread.toggleOpened

  private readonly answers = new MessageAnswers(this)
  readonly selectParticipants = this.answers.selectParticipants
  readonly reply = this.answers.reply
  readonly replyAll = this.answers.replyAll
  readonly forward = this.answers.forward

  private readonly deletion = new DeletionQuestion(this)
  readonly requestDeletion = this.deletion.request
  readonly cancelDeletion = this.deletion.cancel
  readonly confirmDeletion = this.deletion.confirm

  constructor(
    readonly chatId: string | null,
    record: MessageRecord,
    readonly _session: SessionStore,
    readonly registration?: MessageRegistration,
    readonly isChild = false,
    readonly isLinked = false,
    readonly parentMessage: MessageViewModel | null = null,
    /** How its files looked to whoever answers it here. */
    private readonly looks?: readonly string[],
  ) {
    super(`Message-${record.id.slice(0, 3)}`)
    const { read, caStage, ...data } = record
    const { chatStore, userSettingsStore, _root } = _session
    const isSearched = !!chatStore?.oSearchPhrase
    this.data = data
    this.isOutgoing = !data.senderId && !data.id.startsWith(SELF_MESSAGE_PREFIX)
    // With a grace period of 5000, a message written at 1000 is in time if stored at 6000, but not
    // at 6001.
    this.receivedInTime = data.savedAt - data.createdAt <= _root.settingsStore.oGeneralSettings.messageGracePeriod
    this.oRead = read
    this.oCaStage = (data.type === MessageType.ComAccess && caStage) || null
    // Nothing is folded for a child, during a search, where a hit could be hidden, or when the
    // number of visible lines is set below 0.
    this.oIsContentOpened = isChild || isSearched || userSettingsStore.oQmailVisibleLines < 0
    // A search opens the thread of the message itself, but not those of its children, so opening
    // does not go on from level to level.
    this.thread.oIsOpened = !isChild && isSearched
    this.oSending = this.isBeingSent()
    // The record's type is checked against the types known to this program; one that is missing
    // there marks the message at once, before anything is loaded.
    this.oIsDamaged = !Object.values(MessageType).includes(data.type)
    // Of several records of one call only the newest is shown, and only that one needs its details.
    if (data.type === MessageType.Call) return
    // Needs no `catch`: `initialize` handles its own failures.
    void this.initialize()
  }

  private get db() {
    return this._session.db
  }
  private get ownId() {
    return this._session.userId
  }
  /**
   * Null in the user's own chat, which has no partner.
   */
  private get partnerId() {
    return this.chatId === this.ownId ? null : this.chatId
  }

  /**
   * Each job delivers to one receiver. While a message to B and C is on its way to B, it counts as
   * being sent in B's chat and in the user's own, but not in C's.
   */
  private isBeingSent(): boolean {
    const job = this._session.jobsManagerStore.connectionsManager.cSender?.job
    if (job?.type !== JobType.DeliverQmailToExternalUser || job.messageId !== this.data.id) return false
    return this.chatId === this.ownId || this.chatId === job.receiverId
  }

  @computed get cIsReady(): boolean {
    return !!this.oDetails
  }

  private get timezone() {
    return this._session.userSettingsStore.oTimezone ?? getLocalTimezone()
  }

  @computed get cDayTitle(): string {
    const { cInterfaceLanguage } = this._session._root.settingsStore
    return getDayTitle(this.data.createdAt, getNow(), this.timezone, cInterfaceLanguage)
  }

  @computed get cFormattedTime(): string {
    const { createdAt } = this.data
    if (!createdAt) return ''
    const use24Hours = this._session.userSettingsStore.oUse24HourTime
    return formatDateTime({ timestamp: createdAt, timezone: this.timezone, use24Hours, time: true })
  }

  /**
   * Lists of 2, 1 and 0 people give 3; somebody who stands in two lists counts twice. Before the
   * details are there it is 0.
   */
  @computed get cReceiversCount(): number {
    return Object.values(this.oDetails?.receiversLists ?? {}).reduce((sum, list) => sum + list.length, 0)
  }

  /** A note that the user has written to nobody else. */
  @computed get cIsSelf(): boolean {
    // Readiness has to be asked too: until the receivers are read their count is 0, and any
    // message the user has sent would pass for a note.
    const { type, senderId } = this.data
    return type === MessageType.Editor && !senderId && this.cIsReady && !this.cReceiversCount
  }

  /** Each contact carries how far the message has come. */
  @computed get cReceiversWithStatuses(): ReceiversLists {
    const add = (participant: Participant): Participant => {
      if (participant.type === ParticipantType.Email) return participant
      const isOwn = participant.id === this.ownId
      // The user's own copy counts as delivered when it was stored. This stands last and so wins
      // over a stored `deliverTime`.
      const status = { ...this.oDeliverStatuses.get(participant.id), ...(isOwn && { deliverTime: this.data.savedAt }) }
      return { ...participant, contact: { ...participant.contact, statuses: status } }
    }
    const lists = Object.entries(this.oDetails?.receiversLists ?? {})
    return Object.fromEntries(lists.map(([listType, list]) => [listType, list.map(add)]))
  }

  /**
   * What the checks of `message-state` need, gathered once for all of them. Before loading, the
   * statuses and participants are simply empty, which is why most callers ask `cIsReady` first.
   */
  @computed private get cState() {
    return {
      message: this.data,
      isOutgoing: this.isOutgoing,
      partnerId: this.partnerId,
      statuses: this.oDeliverStatuses,
      participants: this.oDetails?.participants ?? new Map(),
      hasAllFiles: this.cHasAllFiles,
      isAccepted: this.oCaStage === ComAccessStage.Accepted,
    }
  }
  private get isOutgoingQmail() {
    return this.isOutgoing && this.data.type === MessageType.Editor
  }
  @computed get cDelegated(): boolean {
    return this.isOutgoingQmail && isDelegated(this.cState)
  }
  @computed get cCompleted(): boolean {
    return this.cIsReady && isCompleted(this.cState)
  }
  @computed get cDeliveringFailed(): boolean {
    return this.cIsReady && this.isOutgoingQmail && isFailed(this.cState)
  }
  /** A mail may or may not have arrived. */
  @computed get cDeliveryUnknown(): boolean {
    return this.cIsReady && this.isOutgoingQmail && isUnknown(this.cState)
  }
  /**
   * A new array each time, so `openInViewer` can sort it in place without touching the map.
   */
  private get files() {
    return [...this.oFilesMap.values()]
  }
  @computed get cReceiving(): boolean {
    return this.files.some(file => file.oReceiving)
  }
  /**
   * Also true for a message without files, while `cHasSomeFile` is false for it.
   */
  @computed get cHasAllFiles(): boolean {
    return this.files.every(file => file.oExist)
  }
  @computed get cHasSomeFile(): boolean {
    return this.files.some(file => file.oExist)
  }

  // Loading

  /** Reads what is shown of the message, once. */
  @bind initialize(): Promise<void> {
    // Callers may ask as often as they like and share one loading. A failure ends here: the
    // promise still resolves, and the message shows as damaged, unless it was destroyed meanwhile.
    this.initializing ??= this.loadDetails().catch(error => {
      if (this.destroyed) return
      console.error(`Message ${this.data.id} can't be shown`, error)
      this.setDamaged()
    })
    return this.initializing
  }

  private async loadDetails() {
    const { id, senderId, cHistory } = this.data
    // If reading the content or the receivers fails, the whole message counts as damaged. An
    // unknown contact can't cause that, as `getContact` falls back to a stranger.
    const [contentEl, sender, receivers, participants] = await Promise.all([
      this.loadContent(),
      this.getContact(senderId ?? this.ownId),
      this.data.type === MessageType.Call ? [] : this.db.MessageReceiver.read.byMessageId(id),
      loadParticipants(cHistory ?? {}, this.ownId, this.getContact),
    ])
    const receiversLists = await loadReceivers(receivers, this.findContact)
    // The message can be destroyed during each wait above; nothing may be set or started after
    // that.
    if (this.destroyed) return
    this.setDetails({ contentEl, sender, receiversLists, participants }, receivers)
    void this.meetEverybody(RECEIVERS_SHOWN_MAX) // the text doesn't wait for names
    // Without what it answers it is still a message.
    this.loadChildren().catch(error => console.error(`What message ${id} answers could not be read`, error))
  }

  /** Somebody whom nobody knows keeps no message from being shown. */
  @bind private async getContact(id: string): Promise<ShortContact> {
    return (await this._session.contactsStore.getShortContact(id).catch(() => null)) ?? getStranger(id)
  }

  @bind private async findContact(id: string): Promise<ShortContact> {
    return (await this._session.contactsStore.findShortContact(id).catch(() => null)) ?? getStranger(id)
  }

  /** Whose profile could not be had the last time is asked for again, though not all the time. */
  @bind private async renewContact(id: string): Promise<ShortContact> {
    // A failed request is swallowed: `getContact` then answers with what is known already, or with
    // a stranger.
    await this._session.contactsStore.saveContact(id, true).catch(() => undefined)
    return this.getContact(id)
  }

  /** For when all receivers are shown, here or among those to whom an answer goes; or only the first ones. */
  @bind async meetEverybody(count?: number): Promise<void> {
    const strangers = await askForStrangers(this.oDetails?.receiversLists ?? {}, this.renewContact, count)
    // Whoever answers to all closes the chat with the message.
    for (const contact of strangers.values()) this._session.selectionStore.updateContact(contact)
    // Without news the details stay the same object, so nothing is drawn again.
    if (!this.destroyed && strangers.size) this.setStrangers(strangers)
  }

  private async loadContent(): Promise<HTMLElement | null> {
    const { id, eHtml } = this.data
    if (!eHtml) return null
    const [content, records] = await Promise.all([createContentElement(eHtml), this.db.File.read.byMessageId(id)])
    // Files made now would miss the cleanup in `destroy`, which has already run.
    if (this.destroyed) return content
    loosenAddresses(content)
    keepNumbersWhole(content)
    const places = findFilePlaces(content)
    // A file needs both a record and a place in the text. With records a and b and places for b
    // and c, only b gets a view model.
    const files = records.flatMap(record => {
      const place = places.get(record.id)
      return place ? [new MessageFileViewModel(place.order, record, place.el, this._session, this.looks)] : []
    })
    // Has to be read before `setContent` puts the new map in place. The old files are also
    // unregistered before the new ones are registered: the other way round, a hash found in both
    // would lose its new entry.
    const replaced = this.files
    this.setContent(new Map(files.map(file => [file.data.id, file])), findLinks(content))
    this.unregisterFiles(replaced)
    for (const file of files) {
      const { hash } = file.data
      this.hashIndex.set(hash, (this.hashIndex.get(hash) ?? new Set()).add(file))
      this.registration?.file(true, hash, this)
    }
    return content
  }

  /**
   * Drops the whole entry of a hash, not the single file, so it must be given all files of the
   * message that share it.
   */
  private unregisterFiles(files: readonly MessageFileViewModel[]) {
    for (const file of files) {
      file.destroy()
      this.hashIndex.delete(file.data.hash)
      this.registration?.file(false, file.data.hash, this)
    }
  }

  get oDeleting(): boolean {
    return this.deletion.oIsAsked
  }

  // What it answers

  get loadingChildren(): boolean {
    return this.thread.loading
  }
  get oChildMessages(): readonly MessageViewModel[] {
    return this.thread.oMessages
  }
  get oIsThreadOpened(): boolean {
    return this.thread.oIsOpened
  }

  /**
   * `data` is not observable, so nothing follows the new id by itself; the loading started here
   * has to.
   */
  changeLink(linkedId: string) {
    this.data.linkedId = linkedId
    this.loadChildren().catch(error => console.error(`What message ${this.data.id} answers could not be read`, error))
  }

  // Content

  @actionBound updateContentCollapsable() {
    // The element count comes first because it spares measuring a huge content. Otherwise the
    // drawn height decides: with a maximum of 200 and a text scale of 1.5, a content 301 pixels
    // high can be collapsed and one of 300 can't.
    const contentEl = this.data.eHtml ? this.oDetails?.contentEl : null
    const maxHeight = this._session.chatStore.cMessageMaxHeight * getTextScale()
    this.oIsContentCollapsable =
      !!contentEl && (isLong(contentEl) || contentEl.getBoundingClientRect().height > maxHeight)
  }

  /**
   * Called without a value it toggles. Don't pass it directly as an event handler: the event would
   * be taken for the value.
   */
  @actionBound toggleContentOpened(value = !this.oIsContentOpened) {
    this.oIsContentOpened = value
  }

  /** Of the search hits in the content, in the page's register of highlights. */
  get highlightName() {
    return `s-${this.data.id}`
  }

  @bind highlightHTMLText() {
    const phrase = this._session.chatStore.oSearchPhrase
    const contentEl = this.oDetails?.contentEl
    // Not every environment has the highlight API, and without it the message is shown unmarked.
    if (!contentEl || !phrase || typeof Highlight === 'undefined') return
    const ranges = findPhrase(contentEl, phrase)
    if (ranges.length) CSS.highlights.set(this.highlightName, new Highlight(...ranges))
  }

  @bind async openInViewer(fileId: string): Promise<void> {
    const { viewerStore: viewer, chatStore } = this._session
    if (!this.cIsReady) return
    const isShown = () => viewer.isSrcExist(fileId, ViewerSourceOrigin.Chat)
    // The file may be open from another message, so it isn't enough that the viewer has it.
    if (isShown() && chatStore.oMessageIdInViewer === this.data.id) return viewer.openExistingSrc(fileId)
    // In the order of their places in the text.
    const files = this.files.sort((a, b) => a.order - b.order)
    const sources = Promise.all(files.map(({ seen }) => getChatSource(this.db, seen, this.data.createdAt)))
    // While the viewer was loading it may have refused, been closed or turned to something else;
    // then this message must not be noted as the one it shows.
    if (!(await viewer.view(sources, ViewerSourceOrigin.Chat, fileId)) || !isShown()) return
    chatStore.setMessageIdInViewer(this.data.id)
    // The viewer may have asked about another image first, for as long as it took to delete this message.
    const isDeleted = !(await this.db.File.read.single(fileId))
    // Closes only what this message has opened: if another one has taken the viewer over during
    // the read, it stays.
    if (isDeleted && chatStore.oMessageIdInViewer === this.data.id) viewer.close()
  }

  // Reading

  @bind async readMessage(): Promise<void> {
    // `oRead` is not set here. The store writes the change, and in this class only `setRead`
    // applies it.
    if (!this.oRead) await this._session.communicationStore.updateMessageRead(this.data.id, true)
  }
  @bind async unreadMessage(): Promise<void> {
    // Noted even if the message is unread already, as the mark is about what happens next.
    this.isKeptUnread = true
    if (this.oRead) await this._session.communicationStore.updateMessageRead(this.data.id, false)
  }

  @bind async confirmComAccess(): Promise<void> {
    const { id, type, senderId } = this.data
    // A request of the user's own has no sender and can't be accepted from this side.
    if (type !== MessageType.ComAccess || !senderId) return
    await this._session.communicationStore.acceptComRequest(id, senderId)
  }

  /**
   * A second call does nothing. Loads still under way check `destroyed` after their waits and drop
   * their results.
   */
  @bind override destroy() {
    if (this.destroyed) return
    super.destroy()
    if (typeof Highlight !== 'undefined') CSS.highlights.delete(this.highlightName)
    this.registration?.message(false, this)
    this.thread.destroy()
    this.unregisterFiles(this.files)
  }

  @actionBound private setDetails(details: MessageDetails, receivers: readonly MessageReceiverRecord[]) {
    const news = this.oDeliverStatuses // came while these were read
    // Keyed by contact id, or by address for a mail receiver; a record with neither is skipped. A
    // status that `updateReceiverStatus` set during loading is merged into the stored one, so the
    // older reading doesn't wipe it out.
    const statuses = receivers.flatMap(({ contactId, email, deliverTime, deliverStatus, duration, connectionType }) => {
      const id = contactId || email
      const status = { deliverTime, deliverStatus, duration, connectionType }
      return id ? [[id, mergeReceiverStatus(status, news.get(id) ?? {})] as const] : []
    })
    this.oDetails = details
    // Measuring would draw it whole.
    if (details.contentEl && isLong(details.contentEl)) this.oIsContentCollapsable = true
    this.oDeliverStatuses = new Map(statuses)
  }
  @actionBound private setStrangers(strangers: ReadonlyMap<string, ShortContact>) {
    const details = this.oDetails!
    // The content element and the other details are carried over; only the lists are made anew.
    this.oDetails = { ...details, receiversLists: nameStrangers(details.receiversLists, strangers) }
  }
  @actionBound private setContent(files: ReadonlyMap<string, MessageFileViewModel>, links: Map<string, LinkEntry>) {
    this.oFilesMap = files
    this.oLinksMap = links
  }
  @actionBound private setDamaged() {
    this.oIsDamaged = true
  }
  @actionBound setRead(value: boolean) {
    this.oRead = value
  }
  @actionBound setCaStage(value: ComAccessStage) {
    this.oCaStage = value
  }
  @actionBound setSending(value: boolean) {
    this.oSending = value
  }
  @actionBound setVisible(value: boolean) {
    this.oVisible = value
  }
  @actionBound setIsInScreen(value: boolean) {
    this.oIsInScreen = value
  }
  @actionBound updateReceiverStatus(receiverId: string, fields: ReceiverStatus) {
    const status = mergeReceiverStatus(this.oDeliverStatuses.get(receiverId) ?? {}, fields)
    // Copied because the map is observed by reference: setting a key in the old one would redraw
    // nothing.
    this.oDeliverStatuses = new Map(this.oDeliverStatuses).set(receiverId, status)
  }
}
