/*
 * Tests how a component made by `fetched` behaves while its code loads and after loading has
 * failed. Time is simulated, so delays and retries pass at once.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ComponentType } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fetched } from './fetched'

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockReturnValue()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The async form also lets settled promises take effect, so `pass(0)` is enough for a failed load
 * to show.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

it.each([
  ['by a press', () => fireEvent.click(screen.getByText('buttons.try_again'))],
  ['when the network is back', () => window.dispatchEvent(new Event('online'))],
  ['by itself', () => vi.advanceTimersByTimeAsync(10_000)],
])('a part that could not be fetched says so, leaves the form as it is, and comes %s', async (_, bringBack) => {
  // Only the first call fails; the load is set to succeed below, before the retry.
  const load = vi.fn<() => Promise<ComponentType>>().mockRejectedValueOnce(new Error('offline'))
  const Part = fetched(load)
  render(
    <>
      <input aria-label="Name" />
      <Part />
    </>,
  )
  const name = screen.getByLabelText<HTMLInputElement>('Name')
  fireEvent.change(name, { target: { value: 'Anna' } })
  await pass(0)
  expect(screen.getByRole('alert').textContent).toBe('flash.errors.no_connection')

  load.mockResolvedValue(() => <p>part</p>)
  await act(async () => {
    await bringBack()
  })
  // Throws if the part isn't there, so it is a check in itself.
  screen.getByText('part')
  expect(screen.queryByRole('alert')).toBeNull()
  // The same element, not just an equal one: the form around the part was never remounted.
  expect(screen.getByLabelText('Name')).toBe(name)
  expect(name.value).toBe('Anna')
})

it('a part that takes its time shows that it loads', async () => {
  // Never settles, so the part stays in its loading state.
  const Part = fetched(() => new Promise<ComponentType>(() => undefined))
  render(<Part />)
  expect(screen.queryByRole('progressbar')).toBeNull()
  await pass(1000)
  screen.getByRole('progressbar')
})
