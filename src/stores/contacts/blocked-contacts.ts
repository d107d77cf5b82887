import { actionBound, observableRef } from 'mobx'
import { loseNothing, tellNoConnection, type WhenClosed } from 'src/api/socket-api'
import type { News } from 'src/api/signals'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import type { SessionStore } from '../session/session-store'

type Needs = 'db' | 'userId' | 'destroyed' | 'userSettingsStore' | 'emitSocketMessage'

/** Whom the user has blocked. The server numbers the versions of the list; nothing changes here before it says so. */
export class BlockedContacts {
  readonly _id = makeTraceId('BlockedContacts')
  @observableRef accessor oBlocks: ReadonlySet<string> = new Set()
  private readonly changes = new KeyedQueue()

  constructor(
    private readonly session: Pick<SessionStore, Needs>,
    private readonly notifyBooks: (ids: string[]) => void,
  ) {}

  @bind @log() initBlocks(): Promise<void> {
    return this.inTurn(this.readStored)
  }

  @bind private async readStored() {
    this.setBlocks(new Set(await this.session.db.Block.read.all()))
  }

  @bind @log('id') async toggleContactBlockStatus(id: string): Promise<void> {
    const status = !(await this.session.db.Block.read.exist(id))
    const { userSettingsStore } = this.session
    userSettingsStore.setWantedBlocks({ ...userSettingsStore.oWantedBlocks, [id]: status })
    this.tellServer(id, status, tellNoConnection)
  }

  private tellServer(id: string, status: boolean, whenClosed: WhenClosed) {
    const payload = { channel: this.session.userId, userId: id, status }
    this.session.emitSocketMessage({ type: CommonSocketMessage.UpdateBlockOut, payload }, whenClosed)
  }

  /**
   * With each registration: what the server hasn't confirmed may never have reached it. Nobody is let in like that: whoever
   * has seen them still blocked may have left it at that.
   */
  @bind @log() repeatWantedBlocks() {
    const wanted = Object.entries(this.session.userSettingsStore.oWantedBlocks)
    for (const [id, status] of wanted) if (status) this.tellServer(id, status, loseNothing)
  }

  @bind @log('payload') handleMessageBlocksIn({ version, blocks }: News[CommonSocketMessage.BlocksIn]): Promise<void> {
    return this.inTurn(async () => {
      await this.readStored() // the server may be faster than the start
      const removed = [...this.oBlocks].filter(id => !blocks.includes(id))
      const added = blocks.filter(id => !this.oBlocks.has(id))
      await this.apply([...removed.map(id => [id, false] as const), ...added.map(id => [id, true] as const)])
      this.session.userSettingsStore.setBlocksVersion(version)
    })
  }

  @bind @log('payload') handleMessageUpdatedBlocksIn({
    version,
    blocks,
  }: News[CommonSocketMessage.UpdatedBlocksIn]): Promise<void> {
    return this.inTurn(async () => {
      const { userId, userSettingsStore, emitSocketMessage } = this.session
      await this.apply(Object.entries(blocks))
      // Changes between the two versions never came here: only the whole list brings them.
      if (version === userSettingsStore.oBlocksVersion + 1) userSettingsStore.setBlocksVersion(version)
      else emitSocketMessage({ type: CommonSocketMessage.GetBlocksOut, payload: { channel: userId } }, loseNothing)
    })
  }

  /** One message at a time: each builds on the list that the one before has left. */
  private inTurn(work: () => Promise<void>) {
    return this.changes.run('', async () => {
      if (!this.session.destroyed) await work()
    })
  }

  private async apply(changes: (readonly [id: string, isBlocked: boolean])[]) {
    const { Block } = this.session.db
    await Promise.all(changes.map(([id, isBlocked]) => (isBlocked ? Block.createUpdate(id) : Block.delete(id))))
    const blocks = new Set(this.oBlocks)
    for (const [id, isBlocked] of changes) {
      if (isBlocked) blocks.add(id)
      else blocks.delete(id)
    }
    this.setBlocks(blocks)
    const { oWantedBlocks, setWantedBlocks } = this.session.userSettingsStore
    const open = Object.entries(oWantedBlocks).filter(([id, status]) => blocks.has(id) !== status)
    if (open.length < Object.keys(oWantedBlocks).length) setWantedBlocks(Object.fromEntries(open))
    this.notifyBooks(changes.map(([id]) => id))
  }

  @actionBound @log() setBlocks(value: ReadonlySet<string>) {
    this.oBlocks = value
  }
}
