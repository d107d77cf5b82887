/*
 * Follows the links from a message to what it answers, reading record after record from the
 * database and turning each into a view model through the given callback. A fresh load replaces
 * the thread, opening it reads on from the first message, closing cuts it back to that one, and
 * loadAbsent goes on from a message that was missing. Each of these reads runs through one loop,
 * and a counter lets a newer load stop an older one.
 */
import { actionBound, observable, observableRef } from 'mobx'
import { bind } from 'src/core/base/decorators'
import type { MessageRecord } from 'src/storage/records'
import type { MessageViewModel } from './message-view-model'

/** What a message answers: the one that it links to, the one that that one links to, and so on. */
export class MessageThread {
  loading = false
  /** Tells a load that was overtaken by a newer one. */
  private loads = 0
  /** The message that isn't here yet, and ends the thread until it is. */
  private absentId: string | null = null
  /** The first is the message that the shown one links to. */
  @observableRef accessor oMessages: readonly MessageViewModel[] = []
  @observable accessor oIsOpened = false

  constructor(
    private readonly message: MessageViewModel,
    private readonly show: (record: MessageRecord, answer: MessageViewModel) => MessageViewModel,
  ) {}

  private async whileLoading(work: () => Promise<unknown>) {
    // The number is raised before the work starts, so add reads its own. When load 2 overtakes
    // load 1, the end of load 1 leaves the flag set.
    const load = ++this.loads
    this.loading = true
    try {
      await work()
    } finally {
      if (load === this.loads) this.loading = false
    }
  }

  @bind async load(): Promise<void> {
    const { data, isChild, isLinked, _session } = this.message
    const { linkedId } = data
    if (isChild || isLinked || !linkedId) return
    const before = this.oMessages
    this.setMessages([])
    // Destroyed only once the list no longer holds them, so that no observer draws a destroyed
    // message.
    for (const message of before) message.destroy()
    await this.whileLoading(() => this.add(linkedId, !!_session.chatStore.oSearchPhrase))
  }

  private async add(messageId: string, deep: boolean): Promise<void> {
    const { data, _session, registration } = this.message
    // Peers may have linked messages in a circle.
    const shown = new Set([data.id, ...this.oMessages.map(({ data }) => data.id)])
    const load = this.loads
    for (let id: string | undefined = messageId; id && !shown.has(id); ) {
      shown.add(id)
      const record: MessageRecord | null = await _session.db.Message.read.single(id)
      // A newer load or the end of the message may have come during the read; going on would add
      // to a list that is no longer this load's.
      if (this.message.destroyed || load !== this.loads) return
      if (!record) return this.awaitMessage(id)
      if (this.absentId === id) this.awaitMessage(null)
      const child = this.show(record, this.oMessages.at(-1) ?? this.message)
      registration?.message(true, child)
      this.setMessages([...this.oMessages, child])
      id = deep ? record.linkedId : undefined
    }
  }

  private awaitMessage(messageId: string | null) {
    const { registration } = this.message
    if (this.absentId) registration?.absentChild(false, this.absentId, this.message)
    this.absentId = messageId
    if (messageId) registration?.absentChild(true, messageId, this.message)
  }

  @bind async loadAbsent(): Promise<void> {
    const { absentId } = this
    if (!absentId || this.loading) return
    // A thread that had already got past its first message is read on to its end: with 3 shown and
    // 2 absent, 2 is not what the message itself links to.
    const deep = absentId !== this.message.data.linkedId || this.oIsOpened
    await this.whileLoading(() => this.add(absentId, deep))
  }

  @bind async toggleOpened(): Promise<void> {
    if (this.loading) return
    this.setIsOpened(!this.oIsOpened)
    const [first, ...others] = this.oMessages
    if (!this.oIsOpened) {
      if (first) this.setMessages([first])
      for (const message of others) message.destroy()
    } else if (first?.data.linkedId && !others.length) {
      await this.whileLoading(() => this.add(first.data.linkedId!, true))
    }
  }

  destroy() {
    this.awaitMessage(null)
    for (const message of this.oMessages) message.destroy()
  }

  @actionBound private setMessages(value: readonly MessageViewModel[]) {
    this.oMessages = value
  }
  @actionBound setIsOpened(value: boolean) {
    this.oIsOpened = value
  }
}
