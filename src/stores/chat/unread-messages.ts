import { action, observableRef } from 'mobx'
import type { PrivateSQL } from 'src/storage/private-sql'
import { SELF_MESSAGE_PREFIX } from '../communication/qmail-rows'

type Ids = readonly string[]
type Change = { ids: Ids; areUnread: boolean }

const isNote = (id: string) => id.startsWith(SELF_MESSAGE_PREFIX)

/** The ids of what nobody has read. They are read once and then follow each change: over the years there may be 100,000. */
export class UnreadMessages {
  @observableRef accessor others: Ids = []
  /** Notes to oneself. */
  @observableRef accessor notes: Ids = []
  /** The same ids: a list would have to be searched for each one. */
  private readonly known = { others: new Set<string>(), notes: new Set<string>() }
  /** What has changed while they are being read: nobody knows whether the answer holds it. */
  private readonly missed = new Set<Change[]>()

  constructor(private readonly db: Pick<PrivateSQL, 'Message'>) {}

  async load(): Promise<void> {
    const missed: Change[] = []
    this.missed.add(missed)
    try {
      const ids = await this.db.Message.read.allUnreadIds()
      this.known.notes = new Set(ids.filter(isNote))
      this.known.others = new Set(ids.filter(id => !isNote(id)))
    } finally {
      this.missed.delete(missed)
    }
    missed.forEach(change => this.apply(change))
    this.show('notes', 'others')
  }

  add(id: string) {
    this.change({ ids: [id], areUnread: true })
  }
  /** They are read, or gone. */
  remove(ids: Ids) {
    this.change({ ids, areUnread: false })
  }

  private change(change: Change) {
    for (const missed of this.missed) missed.push(change)
    const { notes, others } = this.known
    const before = { notes: notes.size, others: others.size }
    this.apply(change)
    if (notes.size !== before.notes) this.show('notes')
    if (others.size !== before.others) this.show('others')
  }

  private apply({ ids, areUnread }: Change) {
    for (const id of ids) this.known[isNote(id) ? 'notes' : 'others'][areUnread ? 'add' : 'delete'](id)
  }

  @action private show(...names: ('notes' | 'others')[]) {
    for (const name of names) this[name] = [...this.known[name]]
  }
}
