import { actionBound, compareStructural, computed, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base-store'
import { bind, log } from 'src/core/decorators'
import { JobType } from 'src/core/job-enums'
import { ComAccessStage, MessageType } from 'src/core/message-enums'
import { PanelId } from 'src/core/panel-id'
import type { MessageRecord, ReceiverStatus, ShortContact } from 'src/storage/records'
import { SELF_MESSAGE_PREFIX } from '../communication/qmail-rows'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { MessageSender } from '../transfer/message-sender'
import { ChatFileSave } from './chat-file-save'
import { passesFilters } from './chat-filters'
import { ChatIndex } from './chat-index'
import { ChatNarrowing } from './chat-narrowing'
import { getPeriodBounds } from './chat-period'
import { prepareContent } from './clean-content'
import { MessageViewModel } from './message-view-model'

const CHAT_PAGE_SIZE = 30
const QMAIL_LINE_HEIGHT = 24

type ChatPage = {
  chatId: string
  loading: boolean
  /** Newest first. */
  messages: readonly MessageViewModel[]
  /** The last read found nothing more. */
  end: boolean
}

/** Distances of the pointer from the window's edges. */
export type PointerRect = { left: number; right: number; top: number; bottom: number }

const sortNewestFirst = (messages: readonly MessageViewModel[]) =>
  [...messages].sort((a, b) => b.data.createdAt - a.data.createdAt)

/** The open chat: its messages page by page, kept current while messages come, go and change. */
export class ChatStore extends ChatNarrowing {
  readonly _chatFileSaveStore: ChatFileSave
  readonly index = new ChatIndex()
  /** What happened while a page was being read, which may not know of it yet. */
  private news: (() => void)[] = []
  /** Tells a read that was overtaken by a newer one. */
  private reading = 0
  /** Whom the answer was begun for; nobody for a message that is passed on. */
  private answered: ReadonlySet<string> = new Set()

  @observable accessor oMessageIdInViewer: string | null = null
  @observableRef accessor oSelfUnreadMessages: readonly string[] = []
  @observableRef accessor oUnreadMessages: readonly string[] = []
  /** Is being answered or forwarded. */
  @observableRef accessor oLinkedMessage: MessageViewModel | null = null
  @observableRef accessor oChatElement: HTMLElement | null = null
  @observableRef accessor oCtxMenu: (PointerRect & { html: string; text: string }) | null = null
  @observableRef accessor oResults: ChatPage | null = null
  @observableRef accessor oDeletedUsersModal: readonly ShortContact[] | null = null

  constructor(
    readonly _root: RootStore,
    readonly _session: SessionStore,
  ) {
    super('Chat')
    this._chatFileSaveStore = new ChatFileSave(_root, _session)
    prepareContent().catch(() => undefined) // the first message tries again
    this.setupReactions(
      reaction(
        () => [this.cActiveChat, this.oSearchPhrase, this.oFilters, this.oPeriod],
        () => this.reload(),
        { equals: compareStructural },
      ),
      reaction(() => this.cActiveChat, this.leaveAnswer),
      reaction(() => _session.userSettingsStore.oQmailVisibleLines, this.handleChangeQmailVisibleLines),
      reaction(() => _session.panelsStore?.oFullscreenPanel, this.handleFullScreenPanelChange),
      reaction(() => _session.viewerStore?.oSrcList, this.handleSrcListChange),
      reaction(() => this.cMessageSender, this.handleMessageSenderChange),
      reaction(
        () => _session.dashboardSearch?.oMultiselection,
        isOn => isOn && this.resetSearch(),
      ),
    )
  }

  private get db() {
    return this._session.db
  }
  private get ownId() {
    return this._session.userId
  }

  /** A contact's id, the user's own for everything, or null while several people are addressed. */
  @computed get cActiveChat(): string | null {
    const { oSingleMode, cContacts } = this._session.selectionStore
    if (!oSingleMode) return null
    return cContacts.length === 1 ? cContacts[0].id : this.ownId
  }

  /** Of a collapsed message, in pixels. */
  @computed get cMessageMaxHeight(): number {
    const lines = Number(this._session.userSettingsStore.oQmailVisibleLines)
    return (lines < 0 ? 2 : lines + 1) * QMAIL_LINE_HEIGHT
  }

  @computed get cCanSendMessage(): boolean {
    const { cParticipantsCount, oSelfMode, cHasInvitee, oActiveGuestContactOnline, cActiveContact } =
      this._session.selectionStore
    if (!cParticipantsCount && !oSelfMode) return false
    if (cHasInvitee && !this._root.oUrlParserManagerStore.oUrlComParserStore?.cHasQmail) return false
    return oActiveGuestContactOnline !== false && !cActiveContact?.deleted
  }

  @computed private get cMessageSender(): MessageSender | null {
    const sender = this._session.jobsManagerStore?.connectionsManager.cSender
    return sender instanceof MessageSender ? sender : null
  }

  // Pages

  private reload() {
    this.getMessages(true).catch(error => {
      console.error('The chat could not be read', error)
      BaseStore.emitError({ message: 'flash.errors.chat_not_read' }) // it only looks empty
    })
  }

  /**
   * The first page of the active chat, or the next one. A page goes on behind the oldest message shown, not at a count:
   * messages come and go meanwhile.
   */
  @bind @log('getMessages', ['fromStart']) async getMessages(fromStart = false, count = CHAT_PAGE_SIZE): Promise<void> {
    const chatId = this.cActiveChat
    if (!chatId) return this.clearPage()
    if (fromStart) {
      this.clearPage()
      this.setResults({ chatId, loading: true, messages: [], end: false })
    } else {
      const page = this.oResults
      if (!page || page.end || page.loading || page.chatId !== chatId) return
      this.setResults({ ...page, loading: true })
    }
    const reading = ++this.reading
    const records = await this.readPage(chatId, count).catch(error => {
      // A failed read must not look like one that still runs.
      if (reading === this.reading) this.finishReading([], false)
      throw error
    })
    if (reading !== this.reading) return
    const added = records.map(record => this.createMessage(record))
    this.finishReading(added, !records.length)
    // Older records of a call aren't seen: others take their place.
    const hidden = added.filter(message => !message.oVisible).length
    if (hidden) await this.getMessages(false, hidden)
  }

  private async readToEnd() {
    const countShown = () => this.oResults?.messages.length ?? 0
    let before: number
    do {
      before = countShown()
      await this.getMessages()
    } while (countShown() > before && !this.oResults?.end)
  }

  @actionBound private finishReading(added: readonly MessageViewModel[], end: boolean) {
    const page = this.oResults!
    this.oResults = { ...page, loading: false, messages: [...page.messages, ...added], end }
    if (added.length) this.updateVisibility()
    for (const tell of this.news.splice(0)) tell()
  }

  private tellAfterReading(tell: () => void) {
    if (this.oResults?.loading) this.news.push(tell)
  }

  private async readPage(chatId: string, count: number): Promise<MessageRecord[]> {
    const shown = this.oResults?.messages ?? []
    const oldest = shown.at(-1)?.data.createdAt
    const atOldest = shown.filter(({ data }) => data.createdAt === oldest).length
    const bounds = getPeriodBounds(this.oPeriod)
    const period =
      oldest === undefined ? bounds : { from: bounds?.from ?? null, to: Math.min(oldest, bounds?.to ?? oldest) }
    const { oSearchPhrase, oFilters } = this
    const page = this.db.Message.read.page
    const records = await page(chatId, this.ownId, count + atOldest, 0, oSearchPhrase, period, oFilters)
    const ids = new Set((this.oResults?.messages ?? []).map(({ data }) => data.id))
    return records.filter(({ id }) => !ids.has(id)).slice(0, count)
  }

  private createMessage(record: MessageRecord): MessageViewModel {
    const message = new MessageViewModel(this.oResults!.chatId, record, this._session, this.index.registration)
    this.index.registration.message(true, message)
    return message
  }

  private clearPage() {
    const messages = this.oResults?.messages ?? []
    this.reading++
    this.news = []
    this.setResults(null)
    for (const message of messages) message.destroy()
  }

  private removeFromPage(ids: ReadonlySet<string>) {
    const page = this.oResults
    if (!page) return
    const removed = page.messages.filter(({ data }) => ids.has(data.id))
    if (!removed.length) return
    this.setResults({ ...page, messages: page.messages.filter(({ data }) => !ids.has(data.id)) })
    for (const message of removed) message.destroy()
    if (removed.some(({ data }) => data.cCallId)) this.updateVisibility()
  }

  /** Of several records of one call the newest is shown. */
  private updateVisibility() {
    for (const messages of this.index.callMessages.values()) {
      const [newest, ...older] = sortNewestFirst([...messages])
      newest.setVisible(true)
      void newest.initialize()
      for (const message of older) message.setVisible(false)
    }
  }

  // News

  private refreshUnread() {
    this.updateUnreadMessages().catch(() => undefined)
  }

  @bind async updateUnreadMessages(): Promise<void> {
    const ids = await this.db.Message.read.allUnreadIds()
    const isSelf = (id: string) => id.startsWith(SELF_MESSAGE_PREFIX)
    this.setSelfUnreadMessages(ids.filter(isSelf))
    this.setUnreadMessages(ids.filter(id => !isSelf(id)))
  }

  @actionBound handleNewMessage(message: MessageRecord, chatsIds: readonly string[]) {
    if (!message.read) this.refreshUnread()
    const page = this.oResults
    if (page?.loading) return this.tellAfterReading(() => this.handleNewMessage(message, chatsIds))
    if (!page || !this.cActiveChat) return
    if (this.belongsToPage(page, message, chatsIds)) this.addToPage(page, message)
    for (const parent of [...(this.index.absentChildren.get(message.id) ?? [])]) {
      parent.loadAbsentChildren().catch(() => undefined)
    }
  }

  private belongsToPage({ chatId, messages }: ChatPage, message: MessageRecord, chatsIds: readonly string[]): boolean {
    if (message.child || (chatId !== this.ownId && !chatsIds.includes(chatId))) return false
    return !messages.some(({ data }) => data.id === message.id) && passesFilters(message, this.oFilters)
  }

  private addToPage(page: ChatPage, message: MessageRecord) {
    const oldest = page.messages.at(-1)
    if (oldest && message.createdAt < oldest.data.createdAt) {
      this.setResults({ ...page, end: false }) // the next page brings it
      // After the last one nobody scrolls for more.
      if (page.end) this.readToEnd().catch(error => console.error('Late messages could not be shown', error))
      return
    }
    const added = this.createMessage(message)
    this.setResults({ ...page, messages: sortNewestFirst([added, ...page.messages]) })
    if (message.type === MessageType.Call) this.updateVisibility()
  }

  @actionBound handleDeleteMessages(messagesIds: readonly string[]) {
    const ids = new Set(messagesIds)
    this.refreshUnread()
    if (this.oLinkedMessage && ids.has(this.oLinkedMessage.data.id)) this.unlinkMessage() // nothing is left to answer
    this.tellAfterReading(() => this.removeFromPage(ids))
    const parents = messagesIds.flatMap(id => this.index.getMessages(id).map(({ parentMessage }) => parentMessage))
    this.removeFromPage(ids)
    for (const parent of new Set(parents)) {
      if (parent && !parent.destroyed) parent.loadChildren().catch(() => undefined)
    }
  }

  @actionBound handleUpdateMessageRead(messageId: string, read: boolean) {
    this.setRead([messageId], read)
    this.refreshUnread()
  }

  @actionBound handleReadAllMessages(messageIds: readonly string[]) {
    this.setRead(messageIds, true)
    this.refreshUnread()
  }

  private setRead(ids: readonly string[], read: boolean) {
    this.tellAfterReading(() => this.setRead(ids, read))
    for (const id of ids) for (const message of this.index.getMessages(id)) message.setRead(read)
    if (read && !this.oFilters.read) this.removeFromPage(new Set(ids))
  }

  @actionBound handleAcceptComRequest(messageId: string) {
    for (const message of this.index.getMessages(messageId)) {
      message.setRead(true)
      message.setCaStage(ComAccessStage.Accepted)
    }
    this.refreshUnread()
  }

  @bind handleUpdateMessageReceiverStatuses(messageId: string, receiverId: string, fields: ReceiverStatus) {
    for (const message of this.index.getMessages(messageId)) message.updateReceiverStatus(receiverId, fields)
  }

  @actionBound @log('handleMessageSenderChange') private handleMessageSenderChange(
    sender: MessageSender | null,
    previous?: MessageSender | null,
  ) {
    const setSending = (job: MessageSender['job'] | undefined, value: boolean) => {
      if (job?.type !== JobType.DeliverQmailToExternalUser) return
      if (value && this.cActiveChat !== this.ownId && this.cActiveChat !== job.receiverId) return
      for (const message of this.index.getMessages(job.messageId)) message.setSending(value)
    }
    setSending(previous?.job, false)
    setSending(sender?.job, true)
  }

  @bind
  @log('handleFileSegmentSent', ['receiverId', 'hash', 'segment'])
  handleFileSegmentSent(_receiverId: string, hash: string, segment: number) {
    for (const file of this.index.getFiles(hash)) file.handleSegmentSent(segment)
  }
  @bind @log('handleFileSendingStopped', ['receiverId', 'hash']) handleFileSendingStopped(
    _receiverId: string,
    hash: string,
  ) {
    for (const file of this.index.getFiles(hash)) file.handleSendingStopped()
  }
  @bind @log('handleFileSegmentReceived', ['hash', 'segment']) handleFileSegmentReceived(
    hash: string,
    segment: number,
  ) {
    for (const file of this.index.getFiles(hash)) file.handleSegmentReceived(segment)
  }
  @bind @log('handleFileReceivingStopped', ['hash']) handleFileReceivingStopped(hash: string) {
    for (const file of this.index.getFiles(hash)) file.handleReceivingStopped()
  }
  @bind @log('handleFileThumbReceived', ['hash']) handleFileThumbReceived(hash: string) {
    for (const file of this.index.getFiles(hash)) file.handleThumbReceived().catch(() => undefined)
  }

  // The window around the chat

  @bind @log('handleChangeQmailVisibleLines', ['visibleLines']) private handleChangeQmailVisibleLines(
    visibleLines: number | string,
  ) {
    this.switchMessagesContent(Number(visibleLines) < 0)
  }

  /** Back from the viewer, the message whose files were looked at is in sight. */
  @bind @log('handleFullScreenPanelChange', ['panel', 'prevPanel']) private handleFullScreenPanelChange(
    panel?: PanelId | null,
    prevPanel?: PanelId | null,
  ) {
    if (prevPanel !== PanelId.Viewer || panel === PanelId.Viewer || !this.oMessageIdInViewer) return
    const id = this.oMessageIdInViewer
    const content = this.oResults?.messages.find(({ data }) => data.id === id)?.oDetails?.contentEl
    if (content) setTimeout(() => content.scrollIntoView({ block: 'center' }))
  }

  @bind @log('handleSrcListChange') private handleSrcListChange(srcList?: readonly unknown[]) {
    if (!srcList?.length) this.setMessageIdInViewer(null)
  }

  @actionBound @log('switchMessagesContent', ['isOpened']) switchMessagesContent(isOpened: boolean) {
    for (const message of this.oResults?.messages ?? []) message.toggleContentOpened(isOpened)
  }

  @bind @log('linkMessage', ['message']) linkMessage(message: MessageRecord) {
    this.unlinkMessage()
    this.answered = new Set(this._session.selectionStore.cContacts.map(({ id }) => id))
    const linked = new MessageViewModel(null, { ...message, read: false }, this._session, undefined, false, true)
    this.setLinkedMessage(linked)
    this.oChatElement?.scrollTo(0, 0)
    this._session.editorStore.oEditor?.focus()
  }
  @bind @log('unlinkMessage') unlinkMessage() {
    this.oLinkedMessage?.destroy()
    this.setLinkedMessage(null)
  }

  /** What one person wrote must not go along to the next one whose chat is opened. */
  @bind private leaveAnswer(chatId: string | null) {
    const isOfSomebodyElse = chatId && chatId !== this.ownId && !this.answered.has(chatId)
    if (this.oLinkedMessage && this.answered.size && isOfSomebodyElse) this.unlinkMessage()
  }

  @bind @log('openDeletedUsersModal', ['userIds']) async openDeletedUsersModal(
    userIds: readonly string[],
  ): Promise<void> {
    if (!userIds.length) return
    this.setDeletedUsersModal(await Promise.all(userIds.map(id => this._session.contactsStore.getShortContact(id))))
  }
  @bind @log('closeDeletedUsersModal') closeDeletedUsersModal() {
    this.setDeletedUsersModal(null)
  }

  @bind @log('openCtxMenu') openCtxMenu(rect: PointerRect) {
    const selection = document.getSelection()
    if (!selection?.rangeCount) return
    const container = document.createElement('div')
    container.append(selection.getRangeAt(0).cloneContents())
    const [html, text] = [container.innerHTML, selection.toString()]
    if (html || text) this.setCtxMenu({ ...rect, html, text })
  }
  @bind @log('closeCtxMenu') closeCtxMenu() {
    this.setCtxMenu(null)
  }

  @bind @log('destroy') override destroy() {
    super.destroy()
    this.clearPage()
    this.unlinkMessage()
    this._chatFileSaveStore.destroy()
  }

  @actionBound private setResults(value: ChatPage | null) {
    this.oResults = value
  }
  @actionBound private setLinkedMessage(value: MessageViewModel | null) {
    this.oLinkedMessage = value
  }
  @actionBound private setDeletedUsersModal(value: readonly ShortContact[] | null) {
    this.oDeletedUsersModal = value
  }
  @actionBound private setCtxMenu(value: ChatStore['oCtxMenu']) {
    this.oCtxMenu = value
  }
  @actionBound @log('setUnreadMessages', ['value']) private setUnreadMessages(value: readonly string[]) {
    this.oUnreadMessages = value
  }
  @actionBound @log('setUnreadSelfMessage', ['value']) private setSelfUnreadMessages(value: readonly string[]) {
    this.oSelfUnreadMessages = value
  }
  @actionBound @log('setMessageIdInViewer', ['value']) setMessageIdInViewer(value: string | null) {
    this.oMessageIdInViewer = value
  }
  @actionBound @log('setChatElement') setChatElement(value: HTMLElement | null) {
    this.oChatElement = value
  }
}
