/*
 * Checks that a person who continues in an unsupported browser gets advice when the start rejects
 * or hangs. Fake timers let the hanging case pass without a real wait.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { BrowserNotSupported } from './BrowserNotSupported'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it.each<[string, () => Promise<unknown>, number]>([
  ['fails', () => Promise.reject(new Error('No storage')), 0],
  ['never ends', () => new Promise(() => {}), 30_000],
])('who starts anyway is told what to do when the start %s', async (_, start, time) => {
  vi.spyOn(console, 'error').mockReturnValue()
  const onContinue = vi.fn(start)
  render(<BrowserNotSupported onContinue={onContinue} />)
  const button = screen.getByRole('button')
  fireEvent.click(button)
  // The second click comes before the start has settled and must not begin another one.
  fireEvent.click(button)
  // Advancing by 0 still lets the rejection be handled; the promise that never settles needs the
  // full 30,000 ms.
  await act(() => vi.advanceTimersByTimeAsync(time))
  expect(screen.getByText(/latest version of Chrome/)).toBeTruthy()
  expect(onContinue).toHaveBeenCalledOnce()
})
