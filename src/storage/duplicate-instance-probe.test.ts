/*
 * Hands the probe a bare object as its database request, then fires one of the handlers that the
 * probe has put on it. Success alone may answer true.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { DuplicateInstanceProbe } from './duplicate-instance-probe'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it.each([
  ['onsuccess', true],
  ['onerror', false],
  ['onblocked', false],
  [null, false],
] as const)('a deletion that reports %s leaves the tab alone: %s', async (event, result) => {
  const request = {} as Record<string, () => void>
  const answer = DuplicateInstanceProbe.request(() => request as unknown as IDBOpenDBRequest)
  // With no event, only the probe's own timeout of 5000 ms can settle the answer.
  if (event) request[event]()
  else vi.advanceTimersByTime(5000)
  expect(await answer).toBe(result)
})

it('a browser without databases counts as one that is in use', async () => {
  const refuse = () => {
    throw new Error('private mode')
  }
  expect(await DuplicateInstanceProbe.request(refuse)).toBe(false)
})
