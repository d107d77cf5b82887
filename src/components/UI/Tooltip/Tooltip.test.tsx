/*
 * Tests tooltips through the controls that carry them: a changed text must not remount the
 * control, and an open tooltip must follow its text and close on a resize.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { Button } from '../Button/Button'
import { Select } from '../Select/Select'
import { Toggle } from '../Switcher/Toggle'

afterEach(cleanup)

const OPTIONS = [{ label: 'One', value: '1' }]

// Each row draws its control in two states. A remounted control would be a new element and lose
// the focus.
it.each([
  ['a button', 'button', (on: boolean) => <Button tooltipText={on ? 'Mute' : 'Unmute'}>Sound</Button>],
  ['a list', 'combobox', (on: boolean) => <Select name="s" tooltip options={OPTIONS} value={on ? '1' : ''} />],
  ['a switch', 'switch', (on: boolean) => <Toggle label="Forward" tooltip={on ? 'Needs a name' : undefined} />],
])('%s keeps the focus when its tooltip changes', (_, role, draw) => {
  const { rerender, unmount } = render(draw(false))
  const control = screen.getByRole(role)
  control.focus()
  rerender(draw(true))
  expect(document.activeElement).toBe(control)
  expect(control.isConnected).toBe(true)
  unmount()
})

it('an open tooltip tells the new text, and is gone with it', () => {
  vi.useFakeTimers()
  const { rerender } = render(<Button tooltipText="Mute">Sound</Button>)
  // The parent of the button is the tooltip's wrapper, which listens for the pointer.
  fireEvent.pointerEnter(screen.getByRole('button').parentElement!)
  // Runs out the hover delay without waiting for it.
  act(() => void vi.runAllTimers())
  vi.useRealTimers()
  expect(screen.getByRole('tooltip').textContent).toBe('Mute')
  rerender(<Button tooltipText="Unmute">Sound</Button>)
  expect(screen.getByRole('tooltip').textContent).toBe('Unmute')
  // An empty text closes the tooltip even though the pointer never left.
  rerender(<Button tooltipText="">Sound</Button>)
  expect(screen.queryByRole('tooltip')).toBeNull()
})

it('an open tooltip is not left behind when the window changes its size', () => {
  render(<Button tooltipText="Mute">Sound</Button>)
  const button = screen.getByRole('button')
  // The wrapper opens on focus only if the target matches `:focus-visible`; the mock says yes to
  // any selector.
  vi.spyOn(button, 'matches').mockReturnValue(true) // reached by key
  act(() => button.focus())
  expect(screen.getByRole('tooltip').textContent).toBe('Mute')
  fireEvent(window, new Event('resize'))
  expect(screen.queryByRole('tooltip')).toBeNull()
})
