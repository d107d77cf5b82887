/*
 * Checks that createOpenUrl hands an address unchanged, and once, to the active session if there
 * is one.
 */
import { expect, it, vi } from 'vitest'
import { createOpenUrl } from './open-url'

it('an address is left to the active session', () => {
  // Has to return a promise, because createOpenUrl calls `catch` on the result.
  const openExternalUrl = vi.fn(async () => undefined)
  const sessionsStore = { cActiveSession: { openExternalUrl } }
  createOpenUrl({ sessionsStore } as unknown as Parameters<typeof createOpenUrl>[0])('gp@example.org')
  expect(openExternalUrl).toHaveBeenCalledExactlyOnceWith('gp@example.org')
})
