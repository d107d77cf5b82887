import { actionBound, observableRef } from 'mobx'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { MessageType } from 'src/core/records/message-enums'
import type { MessageRecord } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'
import { passesFilters } from './chat-filters'
import { ChatIndex } from './chat-index'
import type { ChatNarrowing } from './chat-narrowing'
import { getPeriodBeyond, getPeriodBounds } from './chat-period'
import { findKept, type InSight } from './kept-messages'
import { MessageViewModel } from './message-view-model'

const CHAT_PAGE_SIZE = 30

type ChatPage = {
  chatId: string
  loading: boolean
  /** Newest first. */
  messages: readonly MessageViewModel[]
  /** Nothing older is left to read. */
  end: boolean
  /** Newer ones were let go while somebody read further down. */
  isCut: boolean
}

const sortNewestFirst = (messages: readonly MessageViewModel[]) =>
  [...messages].sort((a, b) => b.data.createdAt - a.data.createdAt)

/**
 * The messages of the open chat, as many as are needed around those in sight. They are read page by page, and stay current
 * while messages come and go.
 */
export class ChatPages {
  readonly _id = makeTraceId('ChatPages')
  readonly index = new ChatIndex()
  /** What happened while a page was being read, which may not know of it yet. */
  private news: (() => void)[] = []
  /** Tells a read that was overtaken by a newer one. */
  private reading = 0
  private inSight: InSight | null = null

  @observableRef accessor oResults: ChatPage | null = null

  constructor(
    private readonly session: SessionStore,
    private readonly narrowing: ChatNarrowing,
    private readonly getActiveChat: () => string | null,
  ) {}

  @bind reload() {
    this.getMessages(true).catch(error => {
      if (this.session.destroyed) return
      console.error('The chat could not be read', error)
      BaseStore.emitError({ message: 'flash.errors.chat_not_read' }) // it only looks empty
    })
  }

  /**
   * The first page of the active chat, or the next one. A page goes on behind the oldest message shown, not at a count:
   * messages come and go meanwhile.
   */
  @bind @log('fromStart') async getMessages(fromStart = false, count = CHAT_PAGE_SIZE): Promise<void> {
    const chatId = this.getActiveChat()
    if (!chatId) return this.clearPage()
    if (fromStart) {
      this.clearPage()
      this.setResults({ chatId, loading: true, messages: [], end: false, isCut: false })
    } else if (this.oResults?.end || !this.beginReading()) return
    const records = await this.read(count, false)
    if (!records) return
    const added = records.map(record => this.createMessage(record))
    this.finishReading({ messages: [...this.oResults!.messages, ...added], end: records.length < count }, 'oldest')
    // Older records of a call aren't seen: others take their place.
    const hidden = added.filter(message => !message.oVisible).length
    if (hidden) await this.getMessages(false, hidden)
  }

  /** On the way back from older messages: those that were let go meanwhile. */
  @bind @log() async getNewerMessages(): Promise<void> {
    if (!this.oResults?.isCut || !this.beginReading()) return
    const records = await this.read(CHAT_PAGE_SIZE, true)
    if (!records) return
    const added = records.map(record => this.createMessage(record))
    const messages = [...added.reverse(), ...this.oResults!.messages]
    this.finishReading({ messages, isCut: records.length === CHAT_PAGE_SIZE }, 'newest')
  }

  private beginReading(): boolean {
    const page = this.oResults
    if (!page || page.loading || page.chatId !== this.getActiveChat()) return false
    this.setResults({ ...page, loading: true })
    return true
  }

  /** Null when it was overtaken. */
  private async read(count: number, newer: boolean): Promise<MessageRecord[] | null> {
    const reading = ++this.reading
    const records = await this.readPage(count, newer).catch(error => {
      // A failed read must not look like one that still runs.
      if (reading === this.reading) this.finishReading({})
      throw error
    })
    return reading === this.reading ? records : null
  }

  private async readToEnd() {
    const countShown = () => this.oResults?.messages.length ?? 0
    let before: number
    do {
      before = countShown()
      await this.getMessages()
    } while (countShown() > before && !this.oResults?.end)
  }

  @actionBound private finishReading(changes: Partial<ChatPage>, wanted?: 'newest' | 'oldest') {
    this.oResults = { ...this.oResults!, ...changes, loading: false }
    if (changes.messages) this.updateVisibility()
    for (const tell of this.news.splice(0)) tell()
    this.letGo(wanted)
  }

  tellAfterReading(tell: () => void) {
    if (this.oResults?.loading) this.news.push(tell)
  }

  private async readPage(count: number, newer: boolean): Promise<MessageRecord[]> {
    const { chatId, messages } = this.oResults!
    const edge = messages.at(newer ? 0 : -1)?.data.createdAt
    const atEdge = messages.filter(({ data }) => data.createdAt === edge).length
    const period = getPeriodBeyond(edge, newer, getPeriodBounds(this.narrowing.oPeriod))
    const { oSearchPhrase, oFilters } = this.narrowing
    const page = this.session.db.Message.read.page
    const records = await page(chatId, this.session.userId, count + atEdge, 0, oSearchPhrase, period, oFilters, newer)
    const ids = new Set((this.oResults?.messages ?? []).map(({ data }) => data.id))
    return records.filter(({ id }) => !ids.has(id)).slice(0, count)
  }

  private createMessage(record: MessageRecord): MessageViewModel {
    const message = new MessageViewModel(this.oResults!.chatId, record, this.session, this.index.registration)
    this.index.registration.message(true, message)
    return message
  }

  clearPage() {
    const messages = this.oResults?.messages ?? []
    this.reading++
    this.news = []
    this.inSight = null
    this.setResults(null)
    for (const message of messages) message.destroy()
  }

  removeFromPage(ids: ReadonlySet<string>) {
    const page = this.oResults
    if (!page) return
    const removed = page.messages.filter(({ data }) => ids.has(data.id))
    if (!removed.length) return
    const messages = page.messages.filter(({ data }) => !ids.has(data.id))
    this.setResults({ ...page, messages })
    for (const message of removed) message.destroy()
    if (!messages.length && page.isCut) return this.reload() // nothing tells any more where the newer ones begin
    if (removed.some(({ data }) => data.cCallId)) this.updateVisibility()
  }

  /** Of several records of one call the newest is shown. */
  private updateVisibility() {
    for (const messages of this.index.callMessages.values()) {
      const [newest, ...older] = sortNewestFirst([...messages])
      newest.setVisible(true)
      newest.initialize().catch(error => console.error(`Call ${newest.data.id} could not be shown in full`, error))
      for (const message of older) message.setVisible(false)
    }
  }

  belongsToPage(message: MessageRecord, chatsIds: readonly string[]): boolean {
    const { chatId, messages } = this.oResults!
    if (message.child || (chatId !== this.session.userId && !chatsIds.includes(chatId))) return false
    return !messages.some(({ data }) => data.id === message.id) && passesFilters(message, this.narrowing.oFilters)
  }

  addToPage(message: MessageRecord) {
    const page = this.oResults!
    const [newest, oldest] = [page.messages[0], page.messages.at(-1)]
    if (page.isCut && message.createdAt >= newest.data.createdAt) return // the way back brings it
    if (oldest && message.createdAt < oldest.data.createdAt) {
      this.setResults({ ...page, end: false }) // the next page brings it
      // After the last one nobody scrolls for more.
      if (page.end) this.readToEnd().catch(error => console.error('Late messages could not be shown', error))
      return
    }
    const added = this.createMessage(message)
    this.setResults({ ...page, messages: sortNewestFirst([added, ...page.messages]) })
    if (message.type === MessageType.Call) this.updateVisibility()
    this.letGo()
  }

  @bind setInSight(drawn: readonly MessageViewModel[]) {
    this.inSight = drawn.length ? { newest: drawn[0].data.createdAt, oldest: drawn.at(-1)!.data.createdAt } : null
  }

  /**
   * A chat may stay open for weeks: what is far from sight is read again when somebody comes near it. The end at which
   * more was `wanted` stays.
   */
  private letGo(wanted?: 'newest' | 'oldest') {
    const page = this.oResults
    if (!page || page.loading) return
    const { messages } = page
    const times = messages.map(({ data }) => data.createdAt)
    const [first, last] = findKept(times, this.inSight)
    const start = wanted === 'newest' ? 0 : first
    const end = wanted === 'oldest' ? messages.length : last
    if (!start && end === messages.length) return
    this.setResults({
      ...page,
      messages: messages.slice(start, end),
      isCut: page.isCut || start > 0,
      end: page.end && end === messages.length,
    })
    for (const message of [...messages.slice(0, start), ...messages.slice(end)]) message.destroy()
  }

  @actionBound private setResults(value: ChatPage | null) {
    this.oResults = value
  }
}
