import { act, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Notification } from './Notification'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('a double click closes one notice, not also the next one, unread', () => {
  const close = vi.fn()
  const show = (text: string) => <Notification onClose={close}>{text}</Notification>
  fireEvent.click(document.body.appendChild(document.createElement('button'))) // what it did has failed
  const { rerender } = render(show('Ben has not got your message.'))
  const press = () => fireEvent.click(screen.getByRole('button', { name: 'buttons.ok' }))
  press()
  rerender(show('Clara has not got your message.'))
  press()
  expect(close).toHaveBeenCalledTimes(1)
  // Browsers take the focus from what is disabled, and no key would reach the notice any more.
  expect(screen.getByRole('button', { name: 'buttons.ok' })).toHaveProperty('disabled', false)
  act(() => void vi.advanceTimersByTime(500))
  press()
  expect(close).toHaveBeenCalledTimes(2)
})
