import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'

/** How often is looked for failed items that are due; each failure makes an item wait for one period more. */
export const QUEUE_RETRY_INTERVAL_MS = 60_000
export const QUEUE_MAX_FAILED_ATTEMPTS = 10

export type QueueItemMetadata<Item> = Item & { failedAttemptsCount: number; lastFailedAt: number }

/** One thing after the other, while a condition holds. What fails is tried again later, and holds up nothing behind it. */
export class QueueStore<Item extends object> extends BaseStore {
  readonly metadata = new Map<string, QueueItemMetadata<Item>>()
  /** Keys; the first one is being worked on, or is next. */
  @observableRef accessor oQueue: readonly string[] = []
  @observable accessor oBusy = false
  @observable accessor oQueueCondition: boolean
  private retryTimer: ReturnType<typeof setInterval> | undefined

  constructor(
    /** False when it is to be tried again. */
    private readonly onQueueItem: (item: QueueItemMetadata<Item>) => Promise<boolean>,
    condition = true,
    private readonly givesUp = true,
  ) {
    super('Queue')
    this.oQueueCondition = condition
    this.setupReactions(
      reaction(
        () => this.cCanTakeNext,
        canTake => canTake && void this.takeQueueItem(),
      ),
    )
    this.setupTimers()
  }

  @computed get cCanTakeNext(): boolean {
    return this.oQueue.length > 0 && !this.oBusy && this.oQueueCondition
  }

  /** What is known under the key already stays as it is. */
  @actionBound @log('key') addToQueue(key: string, item?: Item) {
    if (item && !this.metadata.has(key)) this.metadata.set(key, { ...item, failedAttemptsCount: 0, lastFailedAt: 0 })
    if (!this.oQueue.includes(key)) this.setQueue([...this.oQueue, key])
  }

  @actionBound @log('keepMetadata') shiftQueue(keepMetadata = false) {
    const [key, ...others] = this.oQueue
    if (key === undefined) return
    this.setQueue(others)
    if (!keepMetadata) this.metadata.delete(key)
  }

  /** Of the first one. Where the queue gives up, it does so after the eleventh failure. */
  @actionBound @log('key') failQueueItem(key: string) {
    const item = this.metadata.get(key)
    if (!item) return
    const isGivenUp = this.givesUp && item.failedAttemptsCount >= QUEUE_MAX_FAILED_ATTEMPTS
    item.failedAttemptsCount++
    item.lastFailedAt = Date.now()
    this.shiftQueue(!isGivenUp)
  }

  @actionBound @log() resetQueue() {
    this.metadata.clear()
    this.setQueue([])
    this.setBusy(false)
  }

  @bind @log() async takeQueueItem(): Promise<void> {
    const [key] = this.oQueue
    const item = this.metadata.get(key)
    if (!item || this.oBusy) return
    this.setBusy(true)
    const isDone = await this.onQueueItem(item).catch(error => {
      console.error('Work of a queue failed', error)
      return false
    })
    // After a reset, what stands there now is somebody else's.
    if (this.metadata.get(key) !== item || this.destroyed) return
    if (isDone) this.shiftQueue()
    else this.failQueueItem(key)
    this.setBusy(false)
  }

  @bind retryFailedQueueItems() {
    const now = Date.now()
    const isDue = ({ failedAttemptsCount, lastFailedAt }: QueueItemMetadata<Item>) =>
      failedAttemptsCount > 0 &&
      lastFailedAt + Math.min(failedAttemptsCount, QUEUE_MAX_FAILED_ATTEMPTS) * QUEUE_RETRY_INTERVAL_MS <= now
    const due = [...this.metadata].filter(([, item]) => isDue(item))
    due.sort(([, a], [, b]) => a.failedAttemptsCount - b.failedAttemptsCount)
    for (const [key] of due) this.addToQueue(key)
  }

  @bind setupTimers() {
    this.retryTimer = setInterval(this.retryFailedQueueItems, QUEUE_RETRY_INTERVAL_MS)
  }

  @bind override destroy() {
    super.destroy()
    clearInterval(this.retryTimer)
  }

  @actionBound setQueue(value: readonly string[]) {
    this.oQueue = value
  }
  @actionBound @log('value') setQueueCondition(value: boolean) {
    this.oQueueCondition = value
  }
  @actionBound setBusy(value: boolean) {
    this.oBusy = value
  }
}
