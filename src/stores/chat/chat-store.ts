/*
 * Joins the parts of the open chat and passes news on to them. One helper holds filters, search
 * and period, another the loaded pages with their index, and two more the unread ids and the
 * answers being written; getters here expose their state. A reaction reloads the page when the
 * chat or its narrowing changes. Handlers find view models in the index by message id or file hash
 * and update them. Where a running read could undo the news with older rows, they also register
 * with pages.tellAfterReading to apply it again afterwards.
 */
import { actionBound, compareStructural, computed, observable, observableRef, reaction } from 'mobx'
import { ComposedStore } from 'src/core/base/composed-store'
import { bind, log } from 'src/core/base/decorators'
import { JobType } from 'src/core/records/job-enums'
import { ComAccessStage } from 'src/core/records/message-enums'
import { PanelId } from 'src/core/base/panel-id'
import type { MessageRecord, ReceiverStatus, ShortContact } from 'src/storage/records'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { MessageSender } from '../transfer/message-sender'
import { ChatFileSave } from './chat-file-save'
import { ChatNarrowing } from './chat-narrowing'
import { ChatPages } from './chat-pages'
import { prepareContent } from './clean-content'
import { LinkedMessages } from './linked-messages'
import { MessageViewModel } from './message-view-model'
import { UnreadMessages } from './unread-messages'

const QMAIL_LINE_HEIGHT = 24

/** Distances of the pointer from the window's edges. */
export type PointerRect = { left: number; right: number; top: number; bottom: number }

/** The open chat: what happens to its messages, and what the user does with them. */
export class ChatStore extends ComposedStore<{ root: RootStore; session: SessionStore }> {
  /**
   * Initialisers run from top to bottom once super has returned, so these two must stay above the
   * fields that use them.
   */
  readonly _root = this.given.root
  readonly _session = this.given.session
  readonly _chatFileSaveStore = new ChatFileSave(this._root, this._session)

  private readonly narrowing = new ChatNarrowing()
  readonly toggleFilter = this.narrowing.toggleFilter
  readonly toggleDialogs = this.narrowing.toggleDialogs
  readonly resetDialogs = this.narrowing.resetDialogs
  readonly updateStaticPeriod = this.narrowing.updateStaticPeriod
  readonly updatePeriodDate = this.narrowing.updatePeriodDate
  readonly resetPeriod = this.narrowing.resetPeriod
  readonly setSearchInputText = this.narrowing.setSearchInputText
  readonly setSearchPhrase = this.narrowing.setSearchPhrase

  /**
   * The chat is handed over as a function, so that it is asked for at the time of use and not
   * fixed at construction.
   */
  readonly pages = new ChatPages(this._session, this.narrowing, () => this.cActiveChat)
  readonly index = this.pages.index
  readonly getMessages = this.pages.getMessages

  private readonly unread = new UnreadMessages(this._session.db)
  readonly updateUnreadMessages = () => this.unread.load()

  private readonly linkedMessages = new LinkedMessages(this._session.selectionStore)

  /**
   * While this is set, deleting the message closes the viewer; it is cleared as soon as the viewer
   * holds no files of the chat.
   */
  @observable accessor oMessageIdInViewer: string | null = null
  /**
   * MobX watches only the reference here and below, so a value has to be replaced as a whole to be
   * noticed.
   */
  @observableRef accessor oChatElement: HTMLElement | null = null
  @observableRef accessor oCtxMenu: (PointerRect & { html: string; text: string }) | null = null
  @observableRef accessor oDeletedUsersModal: readonly ShortContact[] | null = null

  constructor(root: RootStore, _session: SessionStore) {
    super('Chat', { root, session: _session })
    prepareContent().catch(() => undefined) // the first message tries again
    // The first expression makes a new array at each run and would differ by identity alone, hence
    // the structural comparison. None of the effects runs on setup, so the first page has to be
    // requested separately.
    this.setupReactions(
      reaction(
        () => [this.cActiveChat, this.oSearchPhrase, this.oFilters, this.oPeriod],
        () => this.pages.reload(),
        { equals: compareStructural },
      ),
      reaction(() => _session.userSettingsStore.oQmailVisibleLines, this.handleChangeQmailVisibleLines),
      reaction(() => _session.panelsStore?.oFullscreenPanel, this.handleFullScreenPanelChange),
      reaction(() => _session.viewerStore?.cChatFiles, this.handleSrcListChange),
      reaction(() => this.cMessageSender, this.handleMessageSenderChange),
      reaction(
        () => _session.dashboardSearch?.oMultiselection,
        isOn => isOn && this.narrowing.resetSearch(),
      ),
    )
  }

  get oResults() {
    return this.pages.oResults
  }
  get oSearchInputText() {
    return this.narrowing.oSearchInputText
  }
  get oSearchPhrase() {
    return this.narrowing.oSearchPhrase
  }
  get oFilters() {
    return this.narrowing.oFilters
  }
  get oPeriod() {
    return this.narrowing.oPeriod
  }
  /** Without notes to oneself. */
  get oUnreadMessages() {
    return this.unread.others
  }
  get oSelfUnreadMessages() {
    return this.unread.notes
  }
  /** Is being answered or forwarded. */
  get oLinkedMessage() {
    return this.linkedMessages.shown
  }

  /** A contact's id, the user's own for everything, or null while several people are addressed. */
  @computed get cActiveChat(): string | null {
    const { oSingleMode, cContacts } = this._session.selectionStore
    if (!oSingleMode) return null
    // None or several contacts in single mode mean everything. Null matters further on:
    // showNewMessage then adds nothing.
    return cContacts.length === 1 ? cContacts[0].id : this._session.userId
  }

  /** Of a collapsed message, in pixels at the usual text size. */
  @computed get cMessageMaxHeight(): number {
    // The setting may be text. 5 lines give (5 + 1) * 24 = 144 pixels and 0 gives 24; a negative
    // number, which also opens the messages, gives 48.
    const lines = Number(this._session.userSettingsStore.oQmailVisibleLines)
    return (lines < 0 ? 2 : lines + 1) * QMAIL_LINE_HEIGHT
  }

  @computed get cCanSendMessage(): boolean {
    const { cParticipantsCount, oSelfMode, cHasInvitee, oActiveGuestContactOnline, cActiveContact } =
      this._session.selectionStore
    if (!cParticipantsCount && !oSelfMode) return false
    if (cHasInvitee && !this._root.oUrlParserManagerStore.oUrlComParserStore?.cHasQmail) return false
    // Only an explicit false forbids sending; an unknown state does not.
    return oActiveGuestContactOnline !== false && !cActiveContact?.deleted
  }

  @computed private get cMessageSender(): MessageSender | null {
    const sender = this._session.jobsManagerStore?.connectionsManager.cSender
    return sender instanceof MessageSender ? sender : null
  }

  // News

  @actionBound handleNewMessage(message: MessageRecord, chatsIds: readonly string[]) {
    // This has to come first, as it also takes the id off the unread list and would undo the line
    // below.
    if (message.cDuration) this.handleDeleteMessages([message.id]) // it may have stood here as a missed call
    if (!message.read && !message.child) this.unread.add(message.id)
    this.showNewMessage(message, chatsIds)
  }

  @actionBound private showNewMessage(message: MessageRecord, chatsIds: readonly string[]) {
    const page = this.oResults
    // The list is about to change, so the whole step is repeated after the read, and chat and
    // filters are judged as they are then.
    if (page?.loading) return this.pages.tellAfterReading(() => this.showNewMessage(message, chatsIds))
    if (!page || !this.cActiveChat) return
    if (this.pages.belongsToPage(message, chatsIds)) this.pages.addToPage(message)
    // Parents that waited for this id load it now, even if the message itself is not shown in the
    // page. The set is copied, since loading may change it during the loop.
    for (const parent of [...(this.index.absentChildren.get(message.id) ?? [])]) {
      parent.loadAbsentChildren().catch(() => undefined)
    }
  }

  @actionBound handleDeleteMessages(messagesIds: readonly string[]) {
    const ids = new Set(messagesIds)
    this.unread.remove(messagesIds)
    this.linkedMessages.remove(ids) // nothing is left to answer
    if (this.oMessageIdInViewer && ids.has(this.oMessageIdInViewer)) this._session.viewerStore.close()
    // A page being read may still contain the deleted rows, so the removal is done now and once
    // more after the read.
    this.pages.tellAfterReading(() => this.pages.removeFromPage(ids))
    // The parents are looked up before the removal, while the index still knows the deleted
    // messages.
    const parents = messagesIds.flatMap(id => this.index.getMessages(id).map(({ parentMessage }) => parentMessage))
    this.pages.removeFromPage(ids)
    // Several deleted children of one parent cause a single reload, and a parent that is destroyed
    // by now gets none.
    for (const parent of new Set(parents)) {
      if (parent && !parent.destroyed) parent.loadChildren().catch(() => undefined)
    }
  }

  /** A message answers another one than its id alone had told. */
  @bind handleLinkChange(messageId: string, linkedId: string) {
    // Once for the view models there are and once for those a running read will add.
    // tellAfterReading must not call back when nothing is being read, or this would recurse
    // without end.
    this.pages.tellAfterReading(() => this.handleLinkChange(messageId, linkedId))
    for (const message of this.index.getMessages(messageId)) message.changeLink(linkedId)
  }

  @actionBound handleUpdateMessageRead(messageId: string, read: boolean) {
    this.setRead([messageId], read)
    if (read) this.unread.remove([messageId])
    else this.updateUnreadMessages().catch(() => undefined) // it may be a copy that came with another one
  }

  @actionBound handleReadAllMessages(messageIds: readonly string[]) {
    this.setRead(messageIds, true)
    this.unread.remove(messageIds)
  }

  /** Many were marked at once: what isn't unread any more is shown so. */
  @bind async refreshUnreadMessages(): Promise<void> {
    this.setRead(await this.unread.load(), true)
  }

  private setRead(ids: readonly string[], read: boolean) {
    this.pages.tellAfterReading(() => this.setRead(ids, read))
    for (const id of ids) for (const message of this.index.getMessages(id)) message.setRead(read)
    // While read messages are filtered out, one leaves the page as soon as it is read.
    if (read && !this.oFilters.read) this.pages.removeFromPage(new Set(ids))
  }

  @actionBound handleAcceptComRequest(messageId: string) {
    this.pages.tellAfterReading(() => this.handleAcceptComRequest(messageId))
    for (const message of this.index.getMessages(messageId)) {
      message.setRead(true)
      message.setCaStage(ComAccessStage.Accepted)
    }
    this.unread.remove([messageId])
  }

  @bind handleUpdateMessageReceiverStatuses(messageId: string, receiverId: string, fields: ReceiverStatus) {
    for (const message of this.index.getMessages(messageId)) message.updateReceiverStatus(receiverId, fields)
  }

  @actionBound @log() private handleMessageSenderChange(sender: MessageSender | null, previous?: MessageSender | null) {
    const setSending = (job: MessageSender['job'] | undefined, value: boolean) => {
      if (job?.type !== JobType.DeliverQmailToExternalUser) return
      // Only switching on depends on the chat. Switching off is done in any case, or a mark set
      // before the user changed the chat could stay.
      if (value && this.cActiveChat !== this._session.userId && this.cActiveChat !== job.receiverId) return
      for (const message of this.index.getMessages(job.messageId)) message.setSending(value)
    }
    // The old job goes first: if both are for one message, as with its next receiver, the opposite
    // order would clear the new mark.
    setSending(previous?.job, false)
    setSending(sender?.job, true)
  }

  @bind
  @log('receiverId', 'hash', 'segment')
  handleFileSegmentSent(_receiverId: string, hash: string, segment: number) {
    // Files are found by hash alone, so the same file in several messages shows the progress in
    // all of them.
    for (const file of this.index.getFiles(hash)) file.handleSegmentSent(segment)
  }
  @bind @log('receiverId', 'hash') handleFileSendingStopped(_receiverId: string, hash: string) {
    for (const file of this.index.getFiles(hash)) file.handleSendingStopped()
  }
  @bind @log('hash', 'segment') handleFileSegmentReceived(hash: string, segment: number) {
    for (const file of this.index.getFiles(hash)) file.handleSegmentReceived(segment)
  }
  @bind @log('hash') handleFileReceivingStopped(hash: string) {
    for (const file of this.index.getFiles(hash)) file.handleReceivingStopped()
  }
  @bind @log('hash') handleFileThumbReceived(hash: string) {
    for (const file of this.index.getFiles(hash)) file.handleThumbReceived().catch(() => undefined)
  }

  // The window around the chat

  @bind @log('visibleLines') private handleChangeQmailVisibleLines(visibleLines: number | string) {
    this.switchMessagesContent(Number(visibleLines) < 0)
  }

  /** Back from the viewer, the message whose files were looked at is in sight. */
  @bind @log('panel', 'prevPanel') private handleFullScreenPanelChange(
    panel?: PanelId | null,
    prevPanel?: PanelId | null,
  ) {
    if (prevPanel !== PanelId.Viewer || panel === PanelId.Viewer || !this.oMessageIdInViewer) return
    // Id and element are taken now, because the closing viewer may clear the id before the timer
    // runs.
    const id = this.oMessageIdInViewer
    const content = this.oResults?.messages.find(({ data }) => data.id === id)?.oDetails?.contentEl
    if (content) setTimeout(() => content.scrollIntoView({ block: 'center' }))
  }

  @bind @log() private handleSrcListChange(srcList?: readonly unknown[]) {
    if (!srcList?.length) this.setMessageIdInViewer(null)
  }

  @actionBound @log('isOpened') switchMessagesContent(isOpened: boolean) {
    for (const message of this.oResults?.messages ?? []) message.toggleContentOpened(isOpened)
  }

  @bind @log() goToNewest() {
    if (this.oResults?.isCut) this.pages.reload()
    this.oChatElement?.scrollTo(0, 0)
  }

  /** `people` get the answer, whoever is chosen by now. */
  @bind @log('message') linkMessage(message: MessageRecord, people?: ReadonlySet<string>) {
    // This is a view model apart from the list, on a copy of the record, so neither the list nor
    // the caller's record turns unread.
    const linked = new MessageViewModel(null, { ...message, read: false }, this._session, undefined, false, true)
    linked.toggleContentOpened(false) // the chat below it stays in sight
    this.linkedMessages.add(linked, people)
    this.goToNewest()
    this._session.editorStore.oEditor?.focus()
  }
  @bind @log() unlinkMessage() {
    this.linkedMessages.removeShown()
  }

  @bind @log('userIds') async openDeletedUsersModal(userIds: readonly string[]): Promise<void> {
    if (!userIds.length) return
    const { getShortContact, markDeleted } = this._session.contactsStore
    // Marking comes before reading, so that the contacts shown are already marked as deleted. If
    // it fails the error is only logged and the dialog opens all the same.
    await markDeleted(userIds).catch(error => console.error('Deleted accounts were not marked', error))
    this.setDeletedUsersModal(await Promise.all(userIds.map(id => getShortContact(id))))
  }
  @bind @log() closeDeletedUsersModal() {
    this.setDeletedUsersModal(null)
  }

  @bind @log() openCtxMenu(rect: PointerRect) {
    const selection = document.getSelection()
    // Without a range getRangeAt would throw.
    if (!selection?.rangeCount) return
    const container = document.createElement('div')
    container.append(selection.getRangeAt(0).cloneContents())
    const [html, text] = [container.innerHTML, selection.toString()]
    // A mere click can leave a range without content and opens nothing; a selected picture has
    // html without text and does.
    if (html || text) this.setCtxMenu({ ...rect, html, text })
  }
  @bind @log() closeCtxMenu() {
    this.setCtxMenu(null)
  }

  @bind @log() override destroy() {
    super.destroy()
    // This store made its helpers, so it clears and ends them together with itself.
    this.pages.clearPage()
    this.linkedMessages.clear()
    this._chatFileSaveStore.destroy()
  }

  @actionBound private setDeletedUsersModal(value: readonly ShortContact[] | null) {
    this.oDeletedUsersModal = value
  }
  @actionBound private setCtxMenu(value: ChatStore['oCtxMenu']) {
    this.oCtxMenu = value
  }
  @actionBound @log('value') setMessageIdInViewer(value: string | null) {
    this.oMessageIdInViewer = value
  }
  @actionBound @log() setChatElement(value: HTMLElement | null) {
    this.oChatElement = value
  }
}
