/*
 * Checks the tap counter of the version text on fake timers, with a root store that has nothing
 * but `toggleDebugger`.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { RootStore } from 'src/stores/root-store'
import { RootContext } from '../../contexts'
import { VersionText } from './VersionText'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it('ten quick taps show the debug views, ten more hide them; a pause starts anew', () => {
  const toggleDebugger = vi.fn()
  render(
    <RootContext value={{ toggleDebugger } as unknown as RootStore}>
      <VersionText />
    </RootContext>,
  )
  const tap = (times: number) => {
    for (let count = 0; count < times; count++) fireEvent.click(screen.getByText(/^version: /))
  }
  // Nine taps stay one short. The 2000 ms then run the reset, so the next tap counts as the first.
  tap(9)
  vi.advanceTimersByTime(2000)
  tap(1)
  expect(toggleDebugger).not.toHaveBeenCalled()
  // One tap from before plus these nine make ten.
  tap(9)
  expect(toggleDebugger).toHaveBeenCalledTimes(1)
  tap(10)
  expect(toggleDebugger).toHaveBeenCalledTimes(2)
})
