/*
 * Checks what useArrival tells about the files of a message, by its age at first render and by
 * files starting and stopping to come. The hook runs in both contexts with plain objects and a
 * fake clock, so ages and pauses are exact.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { MessageType } from 'src/core/records/message-enums'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import type { SessionStore } from 'src/stores/session/session-store'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { MessageContext, SessionContext } from '../../contexts'
import { useArrival } from './use-arrival'

const DAY = 86_400_000
/**
 * The longer of the two limits counts, so a message is lost from three days on; four days lie
 * beyond it.
 */
const userSettingsStore = { oExternalJobTimeout: 3 * DAY, oInternalJobTimeout: DAY }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // Unmounting comes first, so the hook clears its timer on the same fake clock that set it.
  cleanup()
  vi.useRealTimers()
})

function follow(age: number, facts: Partial<MessageViewModel> = {}) {
  const data = { type: MessageType.Editor, savedAt: Date.now() - age }
  const message = { data, isOutgoing: false, cIsReady: true, cCompleted: false, cReceiving: false, ...facts }
  const { result, rerender } = renderHook(useArrival, {
    wrapper: ({ children }) => (
      <SessionContext value={{ userSettingsStore } as SessionStore}>
        <MessageContext value={message as MessageViewModel}>{children}</MessageContext>
      </SessionContext>
    ),
  })
  // The message is a plain object that nothing observes, so the hook sees the change only through
  // the rerender.
  const change = (cReceiving: boolean) => {
    Object.assign(message, { cReceiving })
    rerender()
    return result.current
  }
  return { result, change }
}

it.each([
  ['just now', 5000, {}, 'arriving'],
  ['a minute ago', 60_000, {}, 'missing'],
  ['longer ago than anybody goes on trying', 4 * DAY, {}, 'lost'],
  ['so long ago, and comes at last', 4 * DAY, { cReceiving: true }, 'arriving'],
  ['with all its files', 4 * DAY, { cCompleted: true }, null],
  ['from here', 60_000, { isOutgoing: true }, null],
])('a message came %s', (_, age, facts, arrival) => {
  expect(follow(age, facts).result.current).toBe(arrival)
})

it('files that stop coming are missing after some seconds, and no sooner', () => {
  const { result, change } = follow(60_000)
  const wait = (seconds: number) => {
    act(() => void vi.advanceTimersByTime(seconds * 1000))
    return result.current
  }
  // The calls run from left to right. The first 9 quiet seconds stay below the pause of 10, and
  // the files coming again cancel that timer. The next pause counts from zero: after 9 seconds it
  // is still 'arriving', after 9 + 2 = 11 'missing'.
  expect([change(true), wait(30), change(false), wait(9), change(true), change(false), wait(9), wait(2)]).toEqual([
    ...Array(7).fill('arriving'),
    'missing',
  ])
})
