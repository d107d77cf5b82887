/*
 * Gives stores an id, queues of errors and notices, and a common end to their reactions and
 * subscriptions. `addError` sorts an entry into the modal, flash or a panel's queue; the computed
 * getters expose the heads, and a reaction on the first global entry starts the timer that removes
 * it. The `setup…` methods record what they start in `_subs`, from which `destroy` ends it. They
 * also enter the store in `RAM.STORES`, as the constructor does through its reaction, so a store
 * stays registered until `destroy` is called.
 */
import { actionBound, computed, observableRef, reaction } from 'mobx'
import { DebugSection, RAM, report } from './debug'
import { bind } from './decorators'
import { type LocalEventSubscription, LocalEvents, LocalEventType } from './local-events'
import { PanelId } from './panel-id'

/** One error, warning or notice. `message` is a translation key or a plain text, shown with `options`. */
export type ErrorEntry = {
  message: string
  id?: string
  options?: Record<string, unknown>
  /** A machine-readable word of the server, such as "locked"; never shown. */
  details?: string | null
  /**
   * Takes precedence over `panel`: an entry with both goes into the flash queue.
   */
  flash?: boolean
  panel?: PanelId
  info?: boolean
  warning?: boolean
  /** Milliseconds after which a notice or warning leaves by itself, counted from when it became first. */
  timeout?: number
}

export enum ErrorQueue {
  Modal = 'Modal',
  Flash = 'Flash',
}

export enum NotificationType {
  Error = 0,
  Warning = 1,
  Info = 2,
}

/**
 * New entries join at the end and the head is the one shown. A queue may be absent or empty; the
 * getters treat both alike.
 */
type ErrorQueues = Map<ErrorQueue | PanelId, ErrorEntry[]>

export type SocketSubscription = { type: string; callback: (payload: any) => unknown }

/** What a store needs of the signalling client to listen on a channel. */
export type SocketSubscriber = {
  subscribe(subscriptions: SocketSubscription[], channel?: string): void
  unsubscribe(subscriptions: SocketSubscription[], channel?: string): void
}

/**
 * Counts across all stores, so two of the same name get different ids, such as "Queues(0)" and
 * "Queues(1)". The registry is keyed by them.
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
    socketMessages?: { socket: SocketSubscriber; channelId?: string; subscriptions: SocketSubscription[] }
  } = {}
  errorTimeout: ReturnType<typeof setTimeout> | null = null
  /**
   * Observed by reference: a changed queue goes unnoticed unless a new map is assigned, so every
   * change here copies the map first.
   */
  @observableRef accessor errors: ErrorQueues = new Map()
  destroyed = false

  constructor(debugName?: string) {
    // Set before the reaction below is registered, since the registry uses the id as its key.
    this._id = makeTraceId(debugName)
    report(DebugSection.DebugMessages, () => ({ ctx: this._id, method: 'constructor' }))
    // The reaction does not run at once, and nothing is missed by that, as the queues start empty.
    this.setupReactions(reaction(() => this.firstError, this.scheduleErrorRemoval))
  }

  /**
   * Modal entries come before flash ones, whatever their age. Panel entries are left out.
   */
  @computed get firstError(): ErrorEntry | null {
    return this.errors.get(ErrorQueue.Modal)?.[0] ?? this.errors.get(ErrorQueue.Flash)?.[0] ?? null
  }

  /**
   * `info` is looked at first, so an entry with both marks counts as a notice.
   */
  @computed get firstErrorNotificationType(): NotificationType | undefined {
    const error = this.firstError
    if (!error) return undefined
    if (error.info) return NotificationType.Info
    return error.warning ? NotificationType.Warning : NotificationType.Error
  }

  /**
   * Holds just the panels with something to show, in the order of the enum.
   */
  @computed get firstPanelErrors(): Map<PanelId, ErrorEntry> {
    const first = new Map<PanelId, ErrorEntry>()
    for (const panel of Object.values(PanelId)) {
      const entry = this.errors.get(panel)?.[0]
      if (entry) first.set(panel, entry)
    }
    return first
  }

  /**
   * Adds to the earlier reactions, so it can be called repeatedly; the constructor has already
   * used it once.
   */
  @bind setupReactions(...reactions: (() => void)[]) {
    RAM.STORES.set(this._id, this)
    this._subs.reactions = [...(this._subs.reactions ?? []), ...reactions]
  }

  /**
   * `_subs` has room for one channel with its list, so pass all subscriptions in a single call:
   * `destroy` ends those recorded last.
   */
  @bind setupLocalEvents(channelId: string | undefined, ...subscriptions: LocalEventSubscription[]) {
    RAM.STORES.set(this._id, this)
    this._subs.localEvents = { channelId, subscriptions }
    LocalEvents.subscribeMultiple(subscriptions, channelId)
  }

  /**
   * The same socket, channel and callback objects are kept for unsubscribing. As with local
   * events, one call should bring them all.
   */
  @bind setupSocketMessages(
    socket: SocketSubscriber,
    channelId: string | undefined,
    ...subscriptions: SocketSubscription[]
  ) {
    RAM.STORES.set(this._id, this)
    this._subs.socketMessages = { socket, channelId, subscriptions }
    socket.subscribe(subscriptions, channelId)
  }

  @actionBound setErrors(queues: ErrorQueues) {
    this.errors = queues
  }

  @bind addError(entry: ErrorEntry) {
    const key = entry.flash ? ErrorQueue.Flash : (entry.panel ?? ErrorQueue.Modal)
    // Map and array are both new, while the entries keep their identity. Adding behind the head
    // therefore leaves `firstError` the same and its timer running.
    this.setErrors(new Map(this.errors).set(key, [...(this.errors.get(key) ?? []), entry]))
  }

  @bind addErrors(entries: ErrorEntry[]) {
    for (const entry of entries) this.addError(entry)
  }

  /**
   * Finds the queue by the entry's own `flash` mark, which agrees with where `addError` put it.
   * Code that passes queues to `setErrors` has to keep to the same sorting.
   */
  @bind shiftError() {
    if (this.firstError) this.shiftQueue(this.firstError.flash ? ErrorQueue.Flash : ErrorQueue.Modal)
  }

  @bind shiftPanelModalError(panel: PanelId) {
    if (this.errors.has(panel)) this.shiftQueue(panel)
  }

  /**
   * Searches the modal and flash queues; a panel's entry with the same id stays.
   */
  @bind removeErrorById(id: string) {
    const queues = new Map(this.errors)
    for (const key of Object.values(ErrorQueue)) {
      const queue = BaseStore.filterQueue(id, queues.get(key))
      if (queue) queues.set(key, queue)
    }
    this.setErrors(queues)
  }

  /**
   * Reactions end first, so nothing schedules a new removal after the pending timer is cleared.
   */
  @bind destroy() {
    for (const dispose of this._subs.reactions ?? []) dispose()
    const { localEvents, socketMessages } = this._subs
    if (localEvents) LocalEvents.unsubscribeMultiple(localEvents.subscriptions, localEvents.channelId)
    if (socketMessages) socketMessages.socket.unsubscribe(socketMessages.subscriptions, socketMessages.channelId)
    if (this.errorTimeout !== null) clearTimeout(this.errorTimeout)
    this.errorTimeout = null
    this.destroyed = true
    RAM.STORES.delete(this._id)
  }

  private shiftQueue(key: ErrorQueue | PanelId) {
    this.setErrors(new Map(this.errors).set(key, (this.errors.get(key) ?? []).slice(1)))
  }

  /**
   * Bound because the constructor hands it over as a bare callback. It runs whenever another
   * entry, or none, becomes first, and each time drops the old timer. An entry that was pushed
   * back thus gets its full time again.
   */
  @bind private scheduleErrorRemoval(first: ErrorEntry | null) {
    if (this.errorTimeout !== null) clearTimeout(this.errorTimeout)
    this.errorTimeout = null
    // Plain errors stay until somebody removes them, even with a timeout; so do notices whose
    // timeout is missing, zero or negative.
    if (!first?.timeout || first.timeout < 0 || !(first.info || first.warning)) return
    this.errorTimeout = setTimeout(() => {
      this.errorTimeout = null // before shifting: the next timed entry starts its own timer at once
      this.shiftError()
    }, first.timeout)
  }

  static emitError(error: ErrorEntry) {
    LocalEvents.emit({ type: LocalEventType.Error, payload: { error } })
  }

  static emitWarning(error: ErrorEntry) {
    LocalEvents.emit({ type: LocalEventType.Warning, payload: { error: { ...error, warning: true } } })
  }

  /**
   * The marks follow the spread and so override those of the caller.
   */
  static emitInfo(error: ErrorEntry) {
    LocalEvents.emit({ type: LocalEventType.Info, payload: { error: { ...error, info: true, warning: false } } })
  }

  static removeNotification(id: string) {
    LocalEvents.emit({ type: LocalEventType.RemoveNotification, payload: { id } })
  }

  static getErrorsDetails(...lists: Pick<ErrorEntry, 'details'>[][]) {
    return lists.flat().map(entry => entry.details)
  }

  static filterQueue(id: string, queue?: ErrorEntry[]) {
    return queue?.filter(entry => entry.id !== id)
  }
}
