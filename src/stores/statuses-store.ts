import { BaseStore } from 'src/core/base/base-store'
import { bind } from 'src/core/base/decorators'

/** Online or not, permitted or not; for the active device its id, or null. */
type UserStatus = boolean | string | null
type StatusCallback = (userId: string, status: any) => void

/** Asks the server for another user's status once, however many parties are interested, and passes it to all of them. */
export class StatusesStore extends BaseStore {
  readonly callbacksMap = new Map<string, StatusCallback[]>()
  readonly statuses = new Map<string, UserStatus>()

  constructor(
    debugName: string,
    readonly subscribeFunc: (userId: string) => void,
    readonly unsubscribeFunc: (userId: string) => void,
  ) {
    super(debugName)
  }

  @bind subscribe(userId: string, callback: StatusCallback) {
    const callbacks = this.callbacksMap.get(userId)
    if (callbacks) callbacks.push(callback)
    else {
      this.callbacksMap.set(userId, [callback])
      this.subscribeFunc(userId)
    }
    const status = this.statuses.get(userId)
    if (status !== undefined) callback(userId, status)
  }

  @bind unsubscribe(userId: string, callback: StatusCallback) {
    const callbacks = this.callbacksMap.get(userId)
    if (!callbacks) return
    const others = callbacks.filter(item => item !== callback)
    callbacks.splice(0, Infinity, ...others)
    if (others.length) return
    this.callbacksMap.delete(userId)
    this.statuses.delete(userId)
    this.unsubscribeFunc(userId)
  }

  @bind updateStatus(userId: string, status: UserStatus) {
    const callbacks = this.callbacksMap.get(userId)
    if (!callbacks || this.statuses.get(userId) === status) return
    this.notify(userId, callbacks, status)
    // A callback may have been the last one to leave, or have begun a new subscription that waits for its own answer.
    if (this.callbacksMap.get(userId) === callbacks) this.statuses.set(userId, status)
  }

  /** The connection is lost: everybody counts as offline until the server speaks again. */
  @bind resetAllStatuses() {
    for (const [userId, callbacks] of [...this.callbacksMap]) this.notify(userId, callbacks, false)
    for (const userId of this.statuses.keys()) this.statuses.set(userId, false)
  }

  @bind refreshAllSubscriptions() {
    for (const userId of [...this.callbacksMap.keys()]) this.subscribeFunc(userId)
  }

  @bind override destroy() {
    this.callbacksMap.clear()
    this.statuses.clear()
    super.destroy()
  }

  /** Who leaves before its turn is not told any more; who fails keeps nobody else from the news. */
  private notify(userId: string, callbacks: StatusCallback[], status: UserStatus) {
    for (const callback of [...callbacks]) {
      if (this.callbacksMap.get(userId) !== callbacks || !callbacks.includes(callback)) continue
      try {
        callback(userId, status)
      } catch (error) {
        console.error(`A subscriber of ${this._id} failed`, error)
      }
    }
  }
}
