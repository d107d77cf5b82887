/*
 * Checks with a mocked toast and fake timers that a waiting notice comes only after its delay and
 * is dismissed by the id that `toast` gave.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { notifyWaiting } from './notices'

const { toast } = vi.hoisted(() => ({
  toast: Object.assign(
    vi.fn(() => 7),
    { dismiss: vi.fn() },
  ),
}))
vi.mock('react-toastify/unstyled', () => ({ toast }))
afterEach(() => void vi.useRealTimers())

it('asks for patience only where something takes a while, and takes that back when it is there', () => {
  vi.useFakeTimers()
  // Ended at once, so its timer is cleared before it can fire.
  notifyWaiting('Opening')()
  vi.runAllTimers()
  expect(toast).not.toHaveBeenCalled()
  const end = notifyWaiting('Opening')
  vi.runAllTimers()
  expect(toast).toHaveBeenCalledOnce()
  end()
  expect(toast.dismiss).toHaveBeenCalledExactlyOnceWith(7)
})
