import { actionBound, observableRef } from 'mobx'
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { getRestEnd, getTargetQuality, type TargetQuality, worsenQuality } from './target-quality'

const MAX_EARLY_TRIES = 5
const SHORT_REST_MS = 2 * 60_000

/** How good the ways to other devices are, by the transceiver's id. A target that stays silent rests for a while. */
export class TargetsQuality {
  readonly _id = makeTraceId('TargetsQuality')

  @observableRef accessor oTargetsQuality: ReadonlyMap<string, TargetQuality> = new Map()

  constructor(private readonly logLine: (line: string) => void) {}

  private setTargetQuality(id: string, entry: TargetQuality) {
    this.setTargetsQuality(new Map(this.oTargetsQuality).set(id, entry))
  }

  /** After a job that came through. */
  @bind @log('id', 'quality') updateTargetQuality(id: string, quality: number) {
    this.logLine(`QUALITY: ${quality}`)
    this.setTargetQuality(id, { quality, unblockAt: null, blocksCount: 0 })
  }

  /** After a time-out. */
  @bind @log('id') decreaseTargetQuality(id: string) {
    const entry = worsenQuality(getTargetQuality(this.oTargetsQuality, id), Date.now())
    const blocked = entry.unblockAt === null ? '' : `(BLOCKED ${entry.blocksCount})`
    this.logLine(`QUALITY: ${entry.quality}${blocked}`)
    this.setTargetQuality(id, entry)
  }

  @bind @log('id') unblockChannel(id: string) {
    const entry = this.oTargetsQuality.get(id)
    if (entry && entry.unblockAt !== null) this.setTargetQuality(id, { ...entry, unblockAt: null })
  }

  /** `force`: nothing else is left to do. Who has stayed silent often is not tried all the time even then. */
  @bind @log('force') handleChannelsUnblockInterval(force = false) {
    const now = Date.now()
    const isDue = ({ unblockAt, blocksCount }: TargetQuality) =>
      unblockAt !== null &&
      (unblockAt <= now ||
        (force && (blocksCount < MAX_EARLY_TRIES || getRestEnd(blocksCount - 1, now) - unblockAt >= SHORT_REST_MS)))
    const entries = [...this.oTargetsQuality]
    if (!entries.some(([, entry]) => isDue(entry))) return
    this.setTargetsQuality(
      new Map(entries.map(([id, entry]) => [id, isDue(entry) ? { ...entry, unblockAt: null } : entry])),
    )
  }

  @actionBound @log('value') setTargetsQuality(value: ReadonlyMap<string, TargetQuality>) {
    this.oTargetsQuality = value
  }
}
