/*
 * Collects the jobs that wait to be announced, one entry for each pair of person and device, and
 * sends them as one batch. `queuePush` only gathers; somebody has to call `debouncedTriggerPushes`
 * or `triggerPushes` for anything to leave. After a success the channels are told first and the
 * database second; after a failure the entries return to the queue and a timer tries again.
 */
import { RestApi } from 'src/api/rest-api'
import { makeTraceId } from 'src/core/base/base-store'
import { debounce } from 'src/core/concurrency/debounce'
import { pickRetryWait } from 'src/core/concurrency/retry-wait'
import { bind, log } from 'src/core/base/decorators'
import type { SessionStore } from '../session/session-store'
import type { JobsChannel } from './jobs-channel'
import { getPushKey, getPushReceivers, type PendingPush, type PushBatch } from './pending-pushes'

const PUSH_DEBOUNCE_MS = 1000
const PUSH_RETRY_MS = 30_000
const PUSH_JITTER_MS = 5000

/** Gathers what push messages have to announce, and sends it in batches. */
export class PushQueue {
  readonly _id = makeTraceId('PushQueue')
  pushes: PushBatch = { external: [], internal: [] }
  /**
   * Holds the very objects that stand in `pushes`, so ids added through the map reach the batch.
   * Both have to be emptied together.
   */
  private readonly byKey = new Map<string, PendingPush>()
  readonly debouncedTriggerPushes = debounce(() => void this.triggerPushes(), PUSH_DEBOUNCE_MS)
  private isClosed = false
  private failures = 0
  private retryTimer?: ReturnType<typeof setTimeout>

  constructor(
    private readonly session: Pick<SessionStore, 'db' | 'cPrivateRestData'>,
    private readonly channels: ReadonlyMap<string, Pick<JobsChannel, 'confirmPushes'>>,
  ) {}

  @bind queuePush(entry: PendingPush) {
    const key = getPushKey(entry)
    // The copy starts with a list of its own, so the caller's `jobsIds` never grows.
    const push = this.byKey.get(key) ?? { ...entry, jobsIds: [] }
    for (const id of entry.jobsIds) push.jobsIds.push(id)
    if (this.byKey.has(key)) return
    this.byKey.set(key, push)
    this.pushes[push.type].push(push)
  }

  /** What the back end doesn't take goes along with the next batch, or soon by itself: a phone may sleep for hours. */
  @bind @log() async triggerPushes(): Promise<void> {
    const batch = this.pushes
    const entries = [...batch.external, ...batch.internal]
    if (!entries.length || this.isClosed) return
    // Emptied before the request: what is queued while it runs starts new entries and isn't taken
    // for announced with this batch.
    this.pushes = { external: [], internal: [] }
    this.byKey.clear()
    const { success } = await RestApi.sendPushes(getPushReceivers(batch), this.session.cPrivateRestData)
    if (!success) {
      entries.forEach(this.queuePush)
      clearTimeout(this.retryTimer)
      const wait = pickRetryWait(this.failures++, PUSH_RETRY_MS, PUSH_JITTER_MS)
      // `close` may have come during the request, when there was no timer yet for it to clear.
      if (!this.isClosed) this.retryTimer = setTimeout(this.debouncedTriggerPushes, wait)
      return
    }
    this.failures = 0
    for (const { channelId, jobsIds } of entries) this.channels.get(channelId)?.confirmPushes(jobsIds)
    // Unwritten, they are at worst announced once more after a restart.
    await this.session.db.jobs.Job.update.sentPushes(entries.flatMap(({ jobsIds }) => jobsIds)).catch(() => undefined)
  }

  close() {
    this.isClosed = true
    this.debouncedTriggerPushes.cancel()
    clearTimeout(this.retryTimer)
  }
}
