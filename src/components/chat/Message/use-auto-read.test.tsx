/*
 * Checks when useAutoRead marks a message as read: it has to be in sight, the user has to move the
 * mouse in the chat, and then a period has to pass with no obstacle. Time, the observer of
 * visibility and the stores are all replaced, so a test drives them by hand through reportSight,
 * move, the fake clock and the function that show returns. The tests differ in the order of these
 * steps.
 */
import { act, cleanup, render } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { MessageType } from 'src/core/records/message-enums'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { runOn } from 'src/stores/settings/test-settings'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { RootContext, SessionContext } from '../../contexts'
import { CHAT_SCROLL_ELEMENT_ID, useAutoRead } from './use-auto-read'

const PERIOD = 5000
const readMessage = vi.fn(async () => undefined)
/** What the page says about the message being in sight. */
let reportSight: (isIntersecting: boolean) => void

beforeEach(() => {
  vi.useFakeTimers()
  readMessage.mockClear()
  runOn('browser')
  vi.stubGlobal(
    'IntersectionObserver',
    class {
      constructor(report: (entries: { isIntersecting: boolean }[]) => void) {
        // Each new observer puts its own callback here, so reportSight speaks to the latest one.
        // It works only after a component has been shown. The wrapper in act lets React finish its
        // updates before the test goes on.
        reportSight = isIntersecting => act(() => report([{ isIntersecting }]))
      }
      observe() {}
      disconnect() {}
    },
  )
})
afterEach(() => {
  // Unmounting goes first, while the fake clock and the stubbed observer are still in place for
  // whatever the hook cleans up.
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const Shown = observer(function Shown({ message }: { message: MessageViewModel }) {
  // The element is kept in state, not in a ref object, so that its arrival renders again and the
  // hook gets it; in the first render it is null.
  const [box, setBox] = useState<HTMLElement | null>(null)
  useAutoRead(message, box)
  return <article ref={setBox} />
})

/**
 * Shows a message with nothing in the way of reading it, apart from the changes given. It is not
 * yet in sight and nobody has moved.
 */
function show(changes: Record<string, unknown> = {}, place = CHAT_SCROLL_ELEMENT_ID) {
  // One observable plays the root store, the settings, the panels and the message at once, so a
  // single assignment can change a fact of any of them.
  const state = observable({
    oWindowIsFocused: true,
    cChatIsVisible: true,
    oAutoreadMessagePeriod: PERIOD,
    oRead: false,
    cIsReady: true,
    oIsInScreen: false,
    oIsContentCollapsable: false,
    oIsContentOpened: false,
    cHasAllFiles: true,
    isLinked: false,
    isKeptUnread: false,
    ...changes,
  })
  // Writes back into the same observable, so what the hook reports about sight is seen by
  // everything that reads it.
  const setIsInScreen = (value: boolean) => runInAction(() => void (state.oIsInScreen = value))
  const message = Object.assign(state, { data: { id: '1', type: MessageType.Editor }, readMessage, setIsInScreen })
  const session = { userSettingsStore: state, panelsStore: state } as unknown as SessionStore
  render(
    <RootContext value={state as unknown as RootStore}>
      <SessionContext value={session}>
        <div id={place}>
          <Shown message={message as unknown as MessageViewModel} />
        </div>
      </SessionContext>
    </RootContext>,
  )
  // Changes several facts in one MobX action, so observers react to them together and not to a
  // state halfway between.
  return (changed: Partial<typeof state>) => act(() => runInAction(() => void Object.assign(state, changed)))
}

/**
 * The movement goes to the scroll element of the chat itself. Where the message is shown in
 * another place there is no such element, and nothing is sent.
 */
const move = () => document.getElementById(CHAT_SCROLL_ELEMENT_ID)?.dispatchEvent(new MouseEvent('mousemove'))

it('a message is read some time after it came into sight and somebody moved', () => {
  show()
  reportSight(true)
  // Being in sight is not enough, however long it lasts: the time starts with the first movement.
  vi.advanceTimersByTime(10 * PERIOD)
  expect(readMessage).not.toHaveBeenCalled()
  move()
  vi.advanceTimersByTime(PERIOD - 1)
  // A second movement just before the end does not start the time anew, as the message is read 1
  // ms later, exactly one period after the first.
  move()
  expect(readMessage).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(readMessage).toHaveBeenCalledTimes(1)
})

it('leaving its sight stops the time; coming back needs another movement', () => {
  show()
  reportSight(true)
  move()
  vi.advanceTimersByTime(PERIOD - 1)
  // With 1 ms left the message goes out of sight and comes back. A whole period then passes
  // without effect, so neither the rest of the old time nor the earlier movement still counts.
  reportSight(false)
  reportSight(true)
  vi.advanceTimersByTime(PERIOD)
  expect(readMessage).not.toHaveBeenCalled()
  move()
  vi.advanceTimersByTime(PERIOD)
  expect(readMessage).toHaveBeenCalledTimes(1)
})

it.each([
  ['the user reads by hand', { oAutoreadMessagePeriod: 0 }],
  ['another window has the focus', { oWindowIsFocused: false }],
  ['the chat is hidden', { cChatIsVisible: false }],
  ['most of its text is folded away', { oIsContentCollapsable: true }],
  ['a file is missing', { cHasAllFiles: false }],
  ['it is being answered', { isLinked: true }],
  ['the user has marked it unread', { isKeptUnread: true }],
])('a message stays unread while %s', (_, obstacle) => {
  // Each obstacle is there from the start, and two periods in sight after a movement show that it
  // holds.
  const change = show(obstacle)
  reportSight(true)
  move()
  vi.advanceTimersByTime(2 * PERIOD)
  expect(readMessage).not.toHaveBeenCalled()
  // Lifts whichever obstacle the row has set, as the other values are already so. Folded text
  // stays collapsable and is opened instead, which is enough.
  change({
    oAutoreadMessagePeriod: PERIOD,
    oWindowIsFocused: true,
    cChatIsVisible: true,
    oIsContentOpened: true,
    cHasAllFiles: true,
    isLinked: false,
    isKeptUnread: false,
  })
  // The obstacle is gone, but the test moves again before it expects the period to run.
  move()
  vi.advanceTimersByTime(PERIOD)
  expect(readMessage).toHaveBeenCalledTimes(1)
})

it('outside the chat nothing is read', () => {
  reportSight = () => undefined
  // The message counts as in sight from the start, so it is the place outside the chat that keeps
  // it unread.
  show({ oIsInScreen: true }, 'jobs')
  move()
  vi.advanceTimersByTime(2 * PERIOD)
  expect(readMessage).not.toHaveBeenCalled()
})
