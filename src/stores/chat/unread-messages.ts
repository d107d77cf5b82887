import { createAtom } from 'mobx'
import type { PrivateSQL } from 'src/storage/private-sql'
import { SELF_MESSAGE_PREFIX } from '../communication/qmail-rows'

type Ids = readonly string[]
type Change = { ids: Ids; areUnread: boolean }

/** So many are quicker taken out one by one than by making the list anew. */
const FEW = 10

const isNote = (id: string) => id.startsWith(SELF_MESSAGE_PREFIX)

/** In the order in which they came. A copy of 100,000 ids for each one that leaves would take longer than all else. */
class IdList {
  private readonly atom = createAtom('UnreadMessages')
  private known = new Set<string>()
  private ids: string[] = []

  get shown(): Ids {
    this.atom.reportObserved()
    return this.ids
  }

  /** Answers those that are gone. */
  reset(ids: Ids): Ids {
    const before = this.ids
    this.known = new Set(ids)
    this.ids = [...this.known]
    this.atom.reportChanged()
    return before.filter(id => !this.known.has(id))
  }

  add(id: string) {
    if (this.known.has(id)) return
    this.known.add(id)
    this.ids.push(id)
    this.atom.reportChanged()
  }

  remove(ids: Ids) {
    const gone = ids.filter(id => this.known.delete(id))
    if (!gone.length) return
    if (gone.length > FEW) this.ids = [...this.known]
    else for (const id of gone) this.ids.splice(this.ids.lastIndexOf(id), 1)
    this.atom.reportChanged()
  }
}

/** The ids of what nobody has read. They are read once and then follow each change. */
export class UnreadMessages {
  private readonly lists = { others: new IdList(), notes: new IdList() }
  /** What has changed while they are being read: nobody knows whether the answer holds it. */
  private missed: Change[] | null = null

  constructor(private readonly db: Pick<PrivateSQL, 'Message'>) {}

  get others(): Ids {
    return this.lists.others.shown
  }
  /** Notes to oneself. */
  get notes(): Ids {
    return this.lists.notes.shown
  }

  /** Answers those that are not unread any more. The newest reading counts. */
  async load(): Promise<Ids> {
    const missed: Change[] = []
    this.missed = missed
    try {
      const ids = await this.db.Message.read.allUnreadIds()
      if (this.missed !== missed) return []
      const { notes, others } = this.lists
      const gone = [...notes.reset(ids.filter(isNote)), ...others.reset(ids.filter(id => !isNote(id)))]
      missed.forEach(change => this.apply(change))
      // What has come meanwhile is as unread as it was.
      const added = new Set(missed.flatMap(({ ids, areUnread }) => (areUnread ? ids : [])))
      return gone.filter(id => !added.has(id))
    } finally {
      if (this.missed === missed) this.missed = null
    }
  }

  add(id: string) {
    this.change({ ids: [id], areUnread: true })
  }
  /** They are read, or gone. */
  remove(ids: Ids) {
    this.change({ ids, areUnread: false })
  }

  private change(change: Change) {
    this.missed?.push(change)
    this.apply(change)
  }

  private apply({ ids, areUnread }: Change) {
    const { notes, others } = this.lists
    if (areUnread) for (const id of ids) (isNote(id) ? notes : others).add(id)
    else for (const list of [notes, others]) list.remove(ids)
  }
}
