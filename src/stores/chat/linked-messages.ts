import { actionBound, computed, observableRef } from 'mobx'
import { areMeant } from '../selection/meant-people'
import type { SelectionStore } from '../selection/selection-store'
import type { MessageViewModel } from './message-view-model'

/** Nobody is named for a message that is passed on. */
type Link = { message: MessageViewModel; people: ReadonlySet<string> }

/** What is being answered or forwarded. Each answer waits for its own people, and never goes to others. */
export class LinkedMessages {
  @observableRef private accessor links: readonly Link[] = []

  constructor(private readonly selection: Pick<SelectionStore, 'cChoice'>) {}

  @computed private get current(): Link | undefined {
    const { cChoice } = this.selection
    return this.links.findLast(({ people }) => areMeant(people, cChoice))
  }

  get shown(): MessageViewModel | null {
    return this.current?.message ?? null
  }

  /** For those who are chosen, if nobody else is named. */
  @actionBound add(message: MessageViewModel, people: ReadonlySet<string> = this.selection.cChoice.ids) {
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
