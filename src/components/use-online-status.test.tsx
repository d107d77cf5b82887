/*
 * Runs the hook against a real StatusesStore whose two callbacks are mocks, so the tests can see
 * which ids are asked for and which are let go. Time is faked, because a release comes only after
 * a delay.
 */
import { act, cleanup, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ReactNode } from 'react'
import type { SessionStore } from 'src/stores/session/session-store'
import { StatusesStore } from 'src/stores/statuses-store'
import { SessionContext } from './contexts'
import { useOnlineStatus } from './use-online-status'

const ask = vi.fn()
const forget = vi.fn()
let statuses: StatusesStore

beforeEach(() => {
  vi.useFakeTimers()
  ask.mockClear()
  forget.mockClear()
  statuses = new StatusesStore('Users', ask, forget)
})
afterEach(() => {
  // Unmounting comes before the real clock returns, so a release that it schedules lands on the
  // fake timers and can't fire in a later test.
  cleanup()
  vi.useRealTimers()
})

function watch(id: string | null) {
  // The cast hides that only these two fields exist; a hook that read another one would get
  // undefined.
  const session = { userId: 'me', usersStatusesStore: statuses } as unknown as SessionStore
  const wrapper = ({ children }: { children: ReactNode }) => <SessionContext value={session}>{children}</SessionContext>
  return renderHook(({ userId }) => useOnlineStatus(userId), { wrapper, initialProps: { userId: id } })
}
const tell = (id: string, isOnline: boolean) => act(() => statuses.updateStatus(id, isOnline))

it('follows the person who is shown, and no one else', () => {
  const { result, rerender } = watch('anna')
  tell('anna', true)
  expect(result.current).toBe(true)
  rerender({ userId: 'ben' })
  expect(result.current).toBe(false)
  // Anna is no longer shown, so her going off and on again must leave Ben's false as it is.
  tell('anna', false)
  tell('anna', true)
  expect(result.current).toBe(false)
  tell('ben', true)
  expect(result.current).toBe(true)
})

it('a row that comes back within a second keeps its subscription, and its state from the first moment', () => {
  const first = watch('anna')
  tell('anna', true)
  first.unmount()
  // 900 ms is within the second of grace, so the second mount has to find the subscription alive.
  // The 5000 ms that follow prove that the release was called off and not merely late.
  vi.advanceTimersByTime(900)
  const second = watch('anna')
  expect(second.result.current).toBe(true)
  vi.advanceTimersByTime(5000)
  expect([ask.mock.calls, forget.mock.calls]).toEqual([[['anna']], []])
  second.unmount()
  vi.advanceTimersByTime(1000)
  expect(forget).toHaveBeenCalledExactlyOnceWith('anna')
})

// 'me' is the session's own user in `watch`, and null stands for nobody.
it.each(['me', null])('asks nothing about %s', id => {
  expect(watch(id).result.current).toBe(false)
  expect(ask).not.toHaveBeenCalled()
})
