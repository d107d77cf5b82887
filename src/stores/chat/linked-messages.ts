import { actionBound, computed, observableRef } from 'mobx'
import type { SelectionStore } from '../selection/selection-store'
import type { MessageViewModel } from './message-view-model'

/** Nobody is named for a message that is passed on. */
type Link = { message: MessageViewModel; people: ReadonlySet<string> }

/** What is being answered or forwarded. Each answer waits for its own people, and never goes to others. */
export class LinkedMessages {
  @observableRef private accessor links: readonly Link[] = []

  constructor(private readonly selection: Pick<SelectionStore, 'cContacts'>) {}

  @computed private get current(): Link | undefined {
    const { cContacts } = this.selection
    return this.links.findLast(
      ({ people }) => !people.size || !cContacts.length || cContacts.some(({ id }) => people.has(id)),
    )
  }

  get shown(): MessageViewModel | null {
    return this.current?.message ?? null
  }

  /** For those who are chosen. */
  @actionBound add(message: MessageViewModel) {
    const people = new Set(this.selection.cContacts.map(({ id }) => id))
    this.drop(link => !link.people.size || [...people].some(id => link.people.has(id)))
    this.links = [...this.links, { message, people }]
  }

  @actionBound removeShown() {
    const { current } = this
    this.drop(link => link === current)
  }

  @actionBound remove(messageIds: ReadonlySet<string>) {
    this.drop(({ message }) => messageIds.has(message.data.id))
  }

  @actionBound clear() {
    this.drop(() => true)
  }

  private drop(isOver: (link: Link) => boolean) {
    const over = this.links.filter(isOver)
    this.links = this.links.filter(link => !over.includes(link))
    for (const { message } of over) message.destroy()
  }
}
