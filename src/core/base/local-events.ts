/*
 * Passes typed events from whoever emits them to the callbacks subscribed for the same type and
 * channel. The types tie each event type to its payload, so that a callback and an emitted event
 * are checked against the same table. At run time there is one static map for the whole
 * application, from type to channel to a set of callbacks; subscribing fills its levels on demand,
 * and unsubscribing removes those that become empty.
 */
import type { ErrorEntry } from '../failures/error-queues'

export enum LocalEventType {
  Error = 'Error',
  Warning = 'Warning',
  Info = 'Info',
  RemoveNotification = 'RemoveNotification',
  CsViewportCreated = 'CsViewportCreated',
  CsImageRendered = 'CsImageRendered',
  CsImageLoadFailed = 'CsImageLoadFailed',
  CsMouseDown = 'CsMouseDown',
  CsMouseUp = 'CsMouseUp',
}

type LocalEventPayloads = {
  [LocalEventType.Error]: { error: ErrorEntry }
  [LocalEventType.Warning]: { error: ErrorEntry }
  [LocalEventType.Info]: { error: ErrorEntry }
  [LocalEventType.RemoveNotification]: { id: string }
  [LocalEventType.CsViewportCreated]: { rendererId: string; viewportId: string }
  [LocalEventType.CsImageRendered]: { viewportId: string }
  [LocalEventType.CsImageLoadFailed]: { imageId: string }
  [LocalEventType.CsMouseDown]: { event: PointerEvent | MouseEvent; rendererId: string }
  [LocalEventType.CsMouseUp]: { event: PointerEvent | MouseEvent; rendererId: string }
}

/**
 * Makes a union with one member per type, not one object with mixed fields: checking `type`
 * narrows `payload`.
 */
export type LocalEvent<T extends LocalEventType = LocalEventType> = {
  [K in T]: { type: K; payload: LocalEventPayloads[K] }
}[T]

export type LocalEventSubscription<T extends LocalEventType = LocalEventType> = {
  [K in T]: { type: K; callback: (event: LocalEvent<K>) => void }
}[T]

export const DEFAULT_CHANNEL = 'main'

/**
 * With `never` as parameter, callbacks for different events fit into the same set; `emit` has to
 * cast them back.
 */
type Callback = (event: never) => void

/** The in-process event bus: application-wide events on "main", a session's own on its user id. */
export class LocalEvents {
  static readonly eventsMap = new Map<LocalEventType, Map<string, Set<Callback>>>()

  static subscribe({ type, callback }: LocalEventSubscription, channel = DEFAULT_CHANNEL) {
    let channels = LocalEvents.eventsMap.get(type)
    if (!channels) LocalEvents.eventsMap.set(type, (channels = new Map()))
    const callbacks = channels.get(channel)
    // A set holds a callback once: subscribed twice, it is called once per event, and a single
    // unsubscribe removes it.
    if (callbacks) callbacks.add(callback)
    else channels.set(channel, new Set([callback]))
  }

  static unsubscribe({ type, callback }: LocalEventSubscription, channel = DEFAULT_CHANNEL) {
    const channels = LocalEvents.eventsMap.get(type)
    const callbacks = channels?.get(channel)
    // Withdrawing what was never subscribed, or was already withdrawn, does nothing.
    if (!channels || !callbacks) return
    callbacks.delete(callback)
    if (!callbacks.size) channels.delete(channel)
    if (!channels.size) LocalEvents.eventsMap.delete(type)
  }

  static subscribeMultiple(subscriptions: LocalEventSubscription[], channel = DEFAULT_CHANNEL) {
    for (const subscription of subscriptions) LocalEvents.subscribe(subscription, channel)
  }

  static unsubscribeMultiple(subscriptions: LocalEventSubscription[], channel = DEFAULT_CHANNEL) {
    for (const subscription of subscriptions) LocalEvents.unsubscribe(subscription, channel)
  }

  /** Synchronous; the set is read live, so a callback removed before its turn is not called. */
  static emit(event: LocalEvent, channel = DEFAULT_CHANNEL) {
    // Channels match exactly: an event on `main` doesn't reach a callback on another channel. A
    // callback that throws ends the loop, and those behind it are not called.
    const callbacks = LocalEvents.eventsMap.get(event.type)?.get(channel)
    if (callbacks) for (const callback of callbacks) (callback as (event: LocalEvent) => void)(event)
  }
}
