/*
 * Tests how online states reach the hook, the contact row and the tag, through a real
 * StatusesStore whose requests end in two spies. Fake timers stand in for the waits: a watch
 * begins only after someone has been shown for 200 ms and ends 1000 ms after they are gone. The
 * helpers build on each other: `watch` renders the hook and lets that first wait pass, then `tell`
 * plays the server's answer.
 */
import { act, cleanup, render, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ReactNode } from 'react'
import { AccountType } from 'src/core/accounts/account-types'
import type { SessionStore } from 'src/stores/session/session-store'
import { StatusesStore } from 'src/stores/statuses-store'
import { ContactItem } from './ContactItem/ContactItem'
import { SessionContext } from '../contexts'
import { useOnlineStatus } from './use-online-status'
import { UserTag } from './UserTag/UserTag'

/**
 * Records the ids for which the store starts a subscription; `forget` records those it gives up.
 */
const ask = vi.fn()
const forget = vi.fn()
let statuses: StatusesStore

beforeEach(() => {
  vi.useFakeTimers()
  ask.mockClear()
  forget.mockClear()
  // A new store for each test, so no subscription or known state carries over.
  statuses = new StatusesStore('Users', ask, forget)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

function wrapper({ children }: { children: ReactNode }) {
  // Holds only what these components read from a session. The cast hides gaps from the type check,
  // so a property they newly read must be added here.
  const session = { userId: 'me', usersStatusesStore: statuses, userSettingsStore: {} }
  return <SessionContext value={session as unknown as SessionStore}>{children}</SessionContext>
}

/**
 * As long as the hook's settling delay, so a pending subscription starts now; `act` lets React
 * apply what follows.
 */
const settle = () => act(() => void vi.advanceTimersByTime(200))

function watch(id: string | null) {
  const view = renderHook(({ userId }) => useOnlineStatus(userId), { wrapper, initialProps: { userId: id } })
  settle()
  return view
}
const tell = (id: string, isOnline: boolean) => act(() => statuses.updateStatus(id, isOnline))

it('follows the person who is shown, and no one else', () => {
  const { result, rerender } = watch('anna')
  tell('anna', true)
  expect(result.current).toBe(true)
  rerender({ userId: 'ben' })
  settle()
  expect(result.current).toBe(false)
  // Anna's subscription is still within its release time, so the store may pass this on; the hook
  // must ignore it.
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
  // 900 ms is short of the release after 1000, so the second view joins a subscription that still
  // exists. The 200 ms inside `watch` then carry the clock past that release, which must not end
  // it.
  vi.advanceTimersByTime(900)
  const second = watch('anna')
  expect(second.result.current).toBe(true)
  vi.advanceTimersByTime(5000)
  expect([ask.mock.calls, forget.mock.calls]).toEqual([[['anna']], []])
  second.unmount()
  vi.advanceTimersByTime(1000)
  expect(forget).toHaveBeenCalledExactlyOnceWith('anna')
})

it('who is only scrolled past is not asked about', () => {
  const { unmount } = renderHook(() => useOnlineStatus('anna'), { wrapper })
  // 150 ms is less than the 200 that start a subscription. The long wait afterwards shows that
  // neither the cancelled start nor the late release reaches the server.
  vi.advanceTimersByTime(150)
  unmount()
  vi.advanceTimersByTime(5000)
  expect([ask.mock.calls, forget.mock.calls]).toEqual([[], []])
})

// `me` is the session's own user, and null stands for nobody.
it.each(['me', null])('asks nothing about %s', id => {
  expect(watch(id).result.current).toBe(false)
  expect(ask).not.toHaveBeenCalled()
})

it('asks nothing about an address, however it is shown', () => {
  const address = { id: 'gp@example.org', updatedAt: 0, accountType: AccountType.Email, name: 'gp@example.org' }
  render(
    <>
      <ContactItem contactData={address} config={{ showOnline: true }} />
      <UserTag userData={address} showStatus />
    </>,
    { wrapper },
  )
  settle()
  expect(ask).not.toHaveBeenCalled()
})

it('without a connection nobody has a green dot, not even who could be reached later', () => {
  const contact = { id: 'anna', updatedAt: 0, accountType: AccountType.Private, name: 'Anna', pushAvailable: true }
  // Counts within its own container, because the first render is still mounted during the second.
  const countDots = (oRegisteredToSocket: boolean) => {
    const session = { userId: 'me', usersStatusesStore: statuses, userSettingsStore: {}, oRegisteredToSocket }
    const { container } = render(
      <SessionContext value={session as unknown as SessionStore}>
        <ContactItem contactData={contact} config={{ showOnline: true, showIdle: true }} />
      </SessionContext>,
    )
    return container.querySelectorAll('[class*=dot]').length
  }
  // Nobody was reported online, so the one dot is the idle mark that `pushAvailable` earns;
  // without a connection it goes too.
  expect([countDots(true), countDots(false)]).toEqual([1, 0])
})

// Each case gives the props, a pattern that the mark's class must match and one that it must not.
it.each([
  ['who is online', { forcedIsOnline: true }, /dot/, /idle/],
  ['who can only be woken', { showStatus: true }, /dot.*idle/, /^$/],
  ['nobody without a connection', { showStatus: true, forcedIsOnline: false }, /^$/, /dot/],
])('the tag of an addressee marks %s', (_, props, expected, other) => {
  const anna = { id: 'anna', updatedAt: 0, accountType: AccountType.Private, name: 'Anna', pushAvailable: true }
  const { container } = render(<UserTag userData={anna} {...props} />, { wrapper })
  // No mark gives an empty string, which is what /^$/ matches.
  const mark = container.querySelector('[class*=dot]')?.className ?? ''
  expect(mark).toMatch(expected)
  expect(mark).not.toMatch(other)
})
