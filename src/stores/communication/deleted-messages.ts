import type { PrivateSQL } from 'src/storage/private-sql'
import { bindId, getWireId } from './bound-ids'

const SETTING = 'DeletedMessages'
/** A delivery is tried for days and may be started again; after this time nobody sends the message any more. */
const REMEMBERED_MS = 11 * 86_400_000

/** Their senders may not have finished, and would bring them back. Each mark holds for one author's message only. */
export class DeletedMessages {
  private times: Map<string, number> | null = null

  constructor(private readonly db: Pick<PrivateSQL, 'Setting'>) {}

  async has(id: string, authorId: string): Promise<boolean> {
    const times = await this.load()
    return times.has(bindId(authorId, id)) || times.has(id) // marks of earlier versions name no author
  }

  /** Somebody else's message with this id was deleted, and this author's wasn't. */
  async isOfOthers(id: string, authorId: string): Promise<boolean> {
    if (await this.has(id, authorId)) return false
    return [...(await this.load()).keys()].some(key => getWireId(key) === id)
  }

  async add(id: string, authorId: string): Promise<void> {
    const now = Date.now()
    const times = await this.load()
    times.set(bindId(authorId, id), now)
    for (const [old, time] of times) if (time + REMEMBERED_MS < now) times.delete(old)
    await this.db.Setting.createUpdate(SETTING, Object.fromEntries(times))
  }

  private async load(): Promise<Map<string, number>> {
    if (this.times) return this.times
    const stored = (await this.db.Setting.read.all()).get(SETTING)
    return (this.times ??= new Map(Object.entries(stored ?? {}) as [string, number][]))
  }
}
