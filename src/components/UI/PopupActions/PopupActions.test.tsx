/*
 * Opens the popup through its opener, as a user would, and checks what closes it, where the focus
 * goes and how often the owner hears of it. Both spies are cleared before each test, so the counts
 * start at zero.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ConfirmModal } from '../ConfirmModal/ConfirmModal'
import { PopupActions } from './PopupActions'

const onClose = vi.fn()
const onToggle = vi.fn()
beforeEach(() => vi.clearAllMocks())
afterEach(cleanup)

/** What a mouse does. */
function press(element: Element) {
  // Both events matter: the popup notes presses inside it on mouse down, while the opener reacts
  // to the click.
  fireEvent.mouseDown(element)
  fireEvent.mouseUp(element)
  fireEvent.click(element)
}

/**
 * The dialog in the default content stands for one that belongs to the popup.
 */
function show(props: Partial<Parameters<typeof PopupActions>[0]> = {}) {
  render(
    <PopupActions openerTooltipText="Actions" onClose={onClose} onToggle={onToggle} {...props}>
      {() => (
        <>
          <p>Reply</p>
          <ConfirmModal title="Delete?" />
        </>
      )}
    </PopupActions>,
  )
  return screen.getByRole('button', { name: 'Actions' })
}

it('a second press on the opener closes the popup once', () => {
  const opener = show()
  press(opener)
  expect(screen.queryByText('Reply')).not.toBeNull()
  press(opener)
  expect(screen.queryByText('Reply')).toBeNull()
  expect(onClose).toHaveBeenCalledTimes(1)
  // The first false is the report on mounting, before anything was pressed.
  expect(onToggle.mock.calls).toEqual([[false], [true], [false]])
})

it.each([
  ['closes by a press outside', () => press(document.body), 1],
  ['closes when another window gets the focus', () => fireEvent.blur(window), 1],
  ['closes when something else scrolls', () => fireEvent.scroll(document.querySelector('aside')!), 1],
  ['stays when its content scrolls', () => fireEvent.scroll(screen.getByText('Reply')), 0],
  ['stays for a press inside', () => press(screen.getByText('Reply')), 0],
  ['stays for a press in a dialog that belongs to it', () => press(screen.getByText('Delete?')), 0],
])('%s', (_, happen, times) => {
  // An element that neither holds the popup nor lies in it, for the scrolling case.
  render(<aside />)
  press(show())
  happen()
  expect(onClose).toHaveBeenCalledTimes(times)
})

it('takes the keys, though some browsers focus no button that is pressed', () => {
  press(show())
  expect(screen.getByRole('menu').contains(document.activeElement)).toBe(true)
})

it('opens by hovering only after a moment', () => {
  vi.useFakeTimers()
  const area = show({ showOnHover: true }).closest('div')!
  fireEvent.mouseEnter(area)
  // One millisecond short of the delay, so leaving still cancels the opening.
  vi.advanceTimersByTime(299)
  fireEvent.mouseLeave(area)
  vi.advanceTimersByTime(1000)
  expect(onToggle.mock.calls).toEqual([[false]])
  fireEvent.mouseEnter(area)
  act(() => void vi.advanceTimersByTime(300))
  expect(onToggle.mock.calls).toEqual([[false], [true]])
  vi.useRealTimers()
})
