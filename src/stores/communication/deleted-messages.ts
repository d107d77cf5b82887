import { upsertSetting } from 'src/storage/main/setting'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { SQLStatement } from 'src/storage/sql-connection'
import { bindId, getWireId } from './bound-ids'

/** Each deletion has a setting of its own: none has to write down the earlier ones again. */
const SETTING = 'DeletedMessages-'
/** A delivery is tried for days and may be started again; after this time nobody sends the message any more. */
const REMEMBERED_MS = 11 * 86_400_000

type Message = readonly [id: string, authorId: string]
type Note = { time: number; messages: readonly Message[] }

/**
 * Messages that the user has deleted. They are noted first: a deletion that breaks off goes on at the next start. Later
 * their senders, who may not have finished, would bring them back. Each note holds for one author's message only.
 */
export class DeletedMessages {
  private loading: Promise<void> | null = null
  private readonly messages: Message[] = []
  private readonly boundIds = new Set<string>()
  private readonly wireIds = new Set<string>()

  constructor(
    private readonly db: Pick<PrivateSQL, 'Setting' | 'Message' | 'executeStatement'>,
    private readonly ownId: string,
  ) {}

  /** Without an author: of anybody. */
  async has(id: string, authorId?: string): Promise<boolean> {
    await this.load()
    return authorId ? this.boundIds.has(bindId(authorId, id)) : this.wireIds.has(getWireId(id))
  }

  /** Somebody else's message with this id was deleted, and this author's wasn't. */
  async isOfOthers(id: string, authorId: string): Promise<boolean> {
    return !(await this.has(id, authorId)) && this.has(id)
  }

  /** Those of the messages that stand for themselves. `store` may store more along with the note. */
  async add(
    ids: readonly string[],
    store: (note: SQLStatement) => Promise<unknown> = note => this.db.executeStatement('DeletedMessages', note),
  ): Promise<void> {
    await this.load()
    const messages = Array.from(await this.readAuthors(ids))
    this.remember(messages)
    await store(upsertSetting(SETTING + crypto.randomUUID(), { time: Date.now(), messages } satisfies Note))
  }

  /** Those that are still there. */
  async readUnfinished(): Promise<string[]> {
    await this.load()
    const authors = await this.readAuthors(this.messages.map(([id]) => id))
    return this.messages.flatMap(([id, authorId]) => (authors.get(id) === authorId ? id : []))
  }

  private async readAuthors(ids: readonly string[]): Promise<Map<string, string>> {
    const authors = await this.db.Message.read.authorsIds(ids)
    return new Map(Array.from(authors, ([id, authorId]) => [id, authorId ?? this.ownId]))
  }

  private remember(messages: readonly Message[]) {
    for (const message of messages) {
      const [id, authorId] = message
      this.messages.push(message)
      this.boundIds.add(bindId(authorId, id))
      this.wireIds.add(getWireId(id))
    }
  }

  private load(): Promise<void> {
    this.loading ??= this.read().catch(error => {
      this.loading = null
      throw error
    })
    return this.loading
  }

  private async read(): Promise<void> {
    const notes = [...(await this.db.Setting.read.all())].filter(([key]) => key.startsWith(SETTING))
    const isOld = ([, { time }]: [string, Note]) => time + REMEMBERED_MS < Date.now()
    await this.db.Setting.delete(notes.filter(isOld).map(([key]) => key))
    for (const note of notes) if (!isOld(note)) this.remember((note[1] as Note).messages)
  }
}
