import { actionBound, observable } from 'mobx'
import type { ApiResult } from 'src/api/rest-core'
import { BaseStore, makeTraceId } from 'src/core/base/base-store'
import { log } from 'src/core/base/decorators'

const TICK_MS = 1000

/** After too many wrong passwords the server lets nobody change or delete an account for a while. */
export class ChangeLock {
  readonly _id = makeTraceId('ChangeLock')
  private timer: ReturnType<typeof setInterval> | undefined
  @observable accessor isLocked = false

  /** How long a lock lasts, in milliseconds. */
  constructor(private readonly getDuration: () => number) {}

  /** A lock that the account's record tells of. */
  @log('start') lockSince(start: string | null | undefined) {
    const time = Date.parse(start ?? '')
    if (!Number.isNaN(time)) this.lockUntil(time + this.getDuration())
  }

  /** A request may be what has brought the lock about. */
  @log() checkAnswer({ errors }: ApiResult) {
    if (BaseStore.getErrorsDetails(errors).includes('locked')) this.lockUntil(Date.now() + this.getDuration())
  }

  private lockUntil(end: number) {
    this.close()
    this.setIsLocked(true)
    // Ticks also count what a sleeping device has missed.
    this.timer = setInterval(() => {
      if (Date.now() < end) return
      this.close()
      this.setIsLocked(false)
    }, TICK_MS)
  }

  close() {
    clearInterval(this.timer)
  }

  @actionBound @log('value') setIsLocked(value: boolean) {
    this.isLocked = value
  }
}
