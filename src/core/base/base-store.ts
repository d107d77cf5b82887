/*
 * Lets a store register reactions, event callbacks and socket listeners, and undo them together
 * when it ends. The setup methods note in `_subs` what they registered, and `destroy` reads it
 * back to withdraw the same subscriptions from the same channel. The error members forward to an
 * `ErrorQueues` that is made on first use. The static emitters touch no queue of a store: they
 * send events through `LocalEvents` on its default channel, for whoever has subscribed there.
 */
import { DebugSection, RAM, report } from './debug'
import { bind } from './decorators'
import { type ErrorEntry, ErrorQueues, filterQueue } from '../failures/error-queues'
import { type LocalEventSubscription, LocalEvents, LocalEventType } from './local-events'

/** What a store needs of the signalling client to listen on a channel. */
export type SocketSubscriber<Subscription> = {
  subscribe(subscriptions: Subscription[], channel?: string): void
  unsubscribe(subscriptions: Subscription[], channel?: string): void
}

/**
 * Never counts down, so stores of the same name stay apart even after one is destroyed: `Chat(0)`,
 * then `Chat(1)`.
 */
let storesCount = 0

/** Names who speaks in the trace of the debug views. */
export const makeTraceId = (debugName?: string) => `${debugName || '_'}(${storesCount++})`

/** Base of every store: identity for tracing, error queues, and one place that releases what it holds. */
export abstract class BaseStore {
  readonly _id: string
  readonly _subs: {
    reactions?: (() => void)[]
    localEvents?: { channelId?: string; subscriptions: LocalEventSubscription[] }
    socketMessages?: { socket: SocketSubscriber<unknown>; channelId?: string; subscriptions: unknown[] }
  } = {}
  destroyed = false
  private errorQueues: ErrorQueues | null = null

  constructor(debugName?: string) {
    this._id = makeTraceId(debugName)
    report(DebugSection.DebugMessages, () => ({ ctx: this._id, method: 'constructor' }))
    // A strong reference: a store that is not destroyed stays in this map and in memory.
    RAM.STORES.set(this._id, this)
  }

  @bind setupReactions(...reactions: (() => void)[]) {
    // Adds to the earlier ones, so it can be called several times.
    this._subs.reactions = [...(this._subs.reactions ?? []), ...reactions]
  }

  @bind setupLocalEvents(channelId: string | undefined, ...subscriptions: LocalEventSubscription[]) {
    // Replaces the earlier record, unlike reactions: pass all subscriptions in one call, since
    // `destroy` withdraws only those noted last.
    this._subs.localEvents = { channelId, subscriptions }
    LocalEvents.subscribeMultiple(subscriptions, channelId)
  }

  @bind setupSocketMessages<Subscription>(
    socket: SocketSubscriber<Subscription>,
    channelId: string | undefined,
    ...subscriptions: NoInfer<Subscription>[]
  ) {
    this._subs.socketMessages = { socket, channelId, subscriptions }
    socket.subscribe(subscriptions, channelId)
  }

  @bind destroy() {
    for (const dispose of this._subs.reactions ?? []) dispose()
    const { localEvents, socketMessages } = this._subs
    if (localEvents) LocalEvents.unsubscribeMultiple(localEvents.subscriptions, localEvents.channelId)
    if (socketMessages) socketMessages.socket.unsubscribe(socketMessages.subscriptions, socketMessages.channelId)
    // Asks the field and not the `queues` getter, which would make queues just to stop them.
    this.errorQueues?.stop()
    this.destroyed = true
    RAM.STORES.delete(this._id)
  }

  /** Few stores have anything to tell: the others don't carry the queues. */
  private get queues() {
    return (this.errorQueues ??= new ErrorQueues())
  }
  get errors() {
    return this.queues.errors
  }
  get errorTimeout() {
    return this.queues.errorTimeout
  }
  get firstError() {
    return this.queues.firstError
  }
  get firstErrorNotificationType() {
    return this.queues.firstErrorNotificationType
  }
  get firstPanelErrors() {
    return this.queues.firstPanelErrors
  }
  get setErrors() {
    return this.queues.setErrors
  }
  get addError() {
    return this.queues.addError
  }
  get addErrors() {
    return this.queues.addErrors
  }
  get shiftError() {
    return this.queues.shiftError
  }
  get shiftPanelModalError() {
    return this.queues.shiftPanelModalError
  }
  get removeErrorById() {
    return this.queues.removeErrorById
  }

  static emitError(error: ErrorEntry) {
    LocalEvents.emit({ type: LocalEventType.Error, payload: { error } })
  }

  static emitWarning(error: ErrorEntry) {
    LocalEvents.emit({ type: LocalEventType.Warning, payload: { error: { ...error, warning: true } } })
  }

  static emitInfo(error: ErrorEntry) {
    // The flags stand behind the spread and so win: an entry that comes with `warning: true`
    // leaves as plain info, and the caller's object stays as it was.
    LocalEvents.emit({ type: LocalEventType.Info, payload: { error: { ...error, info: true, warning: false } } })
  }

  static removeNotification(id: string) {
    LocalEvents.emit({ type: LocalEventType.RemoveNotification, payload: { id } })
  }

  /**
   * Flattens one level and keeps the order; an entry without details leaves an `undefined` in its
   * place.
   */
  static getErrorsDetails(...lists: Pick<ErrorEntry, 'details'>[][]) {
    return lists.flat().map(entry => entry.details)
  }

  static readonly filterQueue = filterQueue
}
