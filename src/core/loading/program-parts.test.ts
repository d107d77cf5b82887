/*
 * Checks how often `fetchPart` tries, under fake timers that skip its pauses.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fetchPart } from './program-parts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('a part of the program is asked for again while the connection breaks, but not for ever', async () => {
  const load = vi.fn<() => Promise<string>>().mockRejectedValue(new Error('offline'))
  // The expectation is attached before the timers run, or the rejection would come while nothing
  // handles it.
  await Promise.all([expect(fetchPart(load)).rejects.toThrow('flash.errors.no_connection'), vi.runAllTimersAsync()])
  expect(load).toHaveBeenCalledTimes(5)

  // These two answers go before the standing rejection, so the second attempt succeeds.
  load.mockRejectedValueOnce(new Error('offline')).mockResolvedValueOnce('part')
  const part = fetchPart(load)
  await vi.runAllTimersAsync()
  expect(await part).toBe('part')
})
