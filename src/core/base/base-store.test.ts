/*
 * Tests the error queues, the release of subscriptions, the delivery of local events and the
 * tracing of bound methods. Time is faked throughout, so time-outs pass exactly when a test
 * advances the clock. The local events and the debug hook are shared by all tests, which is why
 * the tests on events check that no listener remains and the hook is removed after each test.
 */
import { autorun } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { BaseStore } from './base-store'
import { RAM, appDebug } from './debug'
import { bind, log } from './decorators'
import { NotificationType } from '../failures/error-queues'
import { LocalEvents, LocalEventType } from './local-events'
import { PanelId } from './panel-id'

class Store extends BaseStore {
  calls: string[] = []
  /**
   * Two of the three parameters are named for the log; the trace below shows neither `rest` nor
   * the password's text.
   */
  @bind @log('name', 'password') greet(name: string, password?: string, rest?: number) {
    if (name === 'fail') throw new Error('failed')
    this.calls.push(name + (password ?? '') + (rest ?? ''))
    return name
  }
}

beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  // Without the hook no trace is collected, so the next test starts silent.
  delete appDebug.DebugMessages
})

describe('error queues', () => {
  // The notice has waited 900 of its 1000 ms when the modal entry pushes it back. Once first again
  // it gets the full time: still there after 999 ms, gone after 1000.
  it('show modal entries before flash ones, and count a time-out from when its entry became first', () => {
    const store = new Store('Queues')
    store.addError({ message: 'notice', flash: true, info: true, timeout: 1000 })
    vi.advanceTimersByTime(900)
    store.addError({ message: 'modal' })
    vi.advanceTimersByTime(5000)
    expect(store.firstError?.message).toBe('modal')
    store.shiftError()
    vi.advanceTimersByTime(999)
    expect(store.firstError?.message).toBe('notice')
    vi.advanceTimersByTime(1)
    expect(store.firstError).toBeNull()
  })

  // "one" leaves at 100 ms and "two" becomes first, so at 150 ms a notice is shown, which leaves
  // at 200. The error keeps its place through ten more seconds although it has a timeout.
  it('remove a second timed notice in its own time, and never an error', () => {
    const store = new Store('Queues')
    store.addErrors([
      { message: 'one', warning: true, timeout: 100 },
      { message: 'two', info: true, timeout: 100 },
      { message: 'error', timeout: 100 },
    ])
    vi.advanceTimersByTime(150)
    expect(store.firstErrorNotificationType).toBe(NotificationType.Info)
    vi.advanceTimersByTime(50)
    vi.advanceTimersByTime(10_000)
    expect(store.firstError?.message).toBe('error')
    expect(store.firstErrorNotificationType).toBe(NotificationType.Error)
  })

  // The autorun reads the empty queues first, hence the leading undefined. It must be told both of
  // the entry's arrival and of its timed removal.
  it('are followed by who looked before there was anything to tell', () => {
    const store = new Store('Queues')
    const seen: unknown[] = []
    const stop = autorun(() => seen.push(store.firstError?.message))
    store.addError({ message: 'notice', info: true, timeout: 100 })
    vi.advanceTimersByTime(100)
    expect(seen).toEqual([undefined, 'notice', undefined])
    stop()
  })

  // All three ways of sorting are used: the entry with `flash` and a panel is a global one, so
  // withdrawing "x" removes it, while the panel's own entry with that id stays.
  it('keep panel entries apart and withdraw global ones by id', () => {
    const store = new Store('Queues')
    store.addErrors([
      { message: 'in panel', panel: PanelId.Home, id: 'x' },
      { message: 'flash in panel', panel: PanelId.Home, flash: true, id: 'x' },
      { message: 'modal', id: 'y' },
    ])
    store.removeErrorById('x')
    expect(store.firstError?.message).toBe('modal')
    expect([...store.firstPanelErrors].map(([panel, { message }]) => [panel, message])).toEqual([['Home', 'in panel']])
    store.shiftPanelModalError(PanelId.Home)
    // A panel without entries is shifted too, which must neither throw nor touch the others.
    store.shiftPanelModalError(PanelId.Viewer)
    expect(store.firstPanelErrors.size).toBe(0)
  })
})

// Both kinds of subscription are set up, so the test sees whether each is released with the
// channel it was made for.
it('a destroyed store hears nothing and leaves the registry', () => {
  const store = new Store('Mortal')
  const heard: string[] = []
  const socket = { subscribe: vi.fn(), unsubscribe: vi.fn() }
  const subscription = { type: 'c:usi', callback: () => heard.push('socket') }
  store.setupLocalEvents(undefined, {
    type: LocalEventType.Error,
    callback: ({ payload }) => heard.push(payload.error.message),
  })
  store.setupSocketMessages(socket, '42', subscription)
  expect(RAM.STORES.get(store._id)).toBe(store)
  BaseStore.emitError({ message: 'before' })
  store.destroy()
  BaseStore.emitError({ message: 'after' })
  // The second event is emitted after `destroy` and must not arrive.
  expect(heard).toEqual(['before'])
  expect(socket.unsubscribe).toHaveBeenCalledWith([subscription], '42')
  expect(RAM.STORES.has(store._id)).toBe(false)
  expect(LocalEvents.eventsMap.size).toBe(0)
})

// `first` is given twice but heard once. It removes `last` during the delivery, so `last` is not
// called any more, as it would be from a list copied beforehand.
it('a delivery reads its listeners live and keeps channels apart', () => {
  const heard: string[] = []
  const last = { type: LocalEventType.Info, callback: () => heard.push('last') } as const
  const first = {
    type: LocalEventType.Info,
    callback: () => {
      heard.push('first')
      LocalEvents.unsubscribe(last)
    },
  } as const
  LocalEvents.subscribeMultiple([first, first, last])
  // The same subscription on another channel stays silent, since the event is emitted without a
  // channel.
  LocalEvents.subscribe(last, 'user')
  BaseStore.emitInfo({ message: 'x' })
  expect(heard).toEqual(['first'])
  // One call is enough for the listener that was given twice.
  LocalEvents.unsubscribe(first)
  LocalEvents.unsubscribe(last, 'user')
  expect(LocalEvents.eventsMap.size).toBe(0)
})

it('a bound method is one callable per instance, traced only while the log collects, without its secrets', () => {
  const store = new Store('Traced')
  // A stable identity lets a method be passed as a callback and compared later; separate instances
  // must not share it.
  expect(store.greet).toBe(store.greet)
  expect(store.greet).not.toBe(new Store('Traced').greet)
  // Taken off the store, the method still has to reach the right `calls`.
  const { greet } = store
  greet('silent')
  const entries: unknown[] = []
  appDebug.DebugMessages = entry => entries.push(entry)
  greet('loud', 'geheim', 3)
  // The error passes through the trace unchanged. No "<" entry follows it, so three entries come
  // from two traced calls.
  expect(() => greet('fail')).toThrow('failed')
  expect(entries).toEqual([
    { ctx: store._id, method: 'greet >', data: { name: 'loud', password: '***' } },
    { ctx: store._id, method: '<', data: undefined },
    { ctx: store._id, method: 'greet >', data: { name: 'fail' } },
  ])
  // The method itself receives the real password and the third argument; masking concerns the
  // trace alone. "fail" throws before it is recorded.
  expect(store.calls).toEqual(['silent', 'loudgeheim3'])
})
