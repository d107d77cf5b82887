import type { PrivateSQL } from 'src/storage/private-sql'

const SETTING = 'DeletedMessages'
/** A delivery is tried for days and may be started again; after this time nobody sends the message any more. */
const REMEMBERED_MS = 11 * 86_400_000

/** Messages that left no row behind. Their senders may not have finished, and would bring them back. */
export class DeletedMessages {
  private times: Map<string, number> | null = null

  constructor(private readonly db: Pick<PrivateSQL, 'Setting'>) {}

  async has(id: string): Promise<boolean> {
    return (await this.load()).has(id)
  }

  async add(id: string): Promise<void> {
    const now = Date.now()
    const times = await this.load()
    times.set(id, now)
    for (const [old, time] of times) if (time + REMEMBERED_MS < now) times.delete(old)
    await this.db.Setting.createUpdate(SETTING, Object.fromEntries(times))
  }

  private async load(): Promise<Map<string, number>> {
    if (this.times) return this.times
    const stored = (await this.db.Setting.read.all()).get(SETTING)
    return (this.times ??= new Map(Object.entries(stored ?? {}) as [string, number][]))
  }
}
