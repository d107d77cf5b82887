/*
 * Exercises `ConfirmModal` through the rendered page: presses, clicks and passing time go in, and
 * the calls of two shared mocks or the place of the focus come out. The setup before each test
 * makes a dialog count as asked for; tests of dialogs that open unasked override this with
 * `comesByItself` or with typing just before rendering. Tests that depend on delays switch to fake
 * timers and put the real ones back at the end.
 */
import { act as actOn, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { type ReactNode, useState } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { PanelModalPortalContext } from '../Modal/dialog-places'
import { ConfirmModal, type ConfirmModalProps } from './ConfirmModal'

const onCancel = vi.fn()
const onConfirm = vi.fn()
// The click has to come after the mocks are cleared and before a test renders its dialog. The
// button is removed again so that queries for buttons don't find it.
beforeEach(() => {
  vi.clearAllMocks()
  const button = document.body.appendChild(document.createElement('button'))
  fireEvent.click(button) // what opens now was asked for
  button.remove()
})
afterEach(cleanup)

/**
 * Without a target the press comes from the body, as it does when nothing has the focus. The
 * target matters, because `isForDialog` judges a press by the element it comes from.
 */
const press = (key: string, target: Element = document.body) => fireEvent.keyDown(target, { key })
/**
 * The overlay is the direct parent of the dialog element. `getByRole` throws when it finds several
 * dialogs, so this works with exactly one open.
 */
const clickOverlay = () => fireEvent.click(screen.getByRole('dialog').parentElement!)

/**
 * The test's name, the props, what the user does, and the expected calls; a count left out means
 * zero.
 */
type Case = [string, ConfirmModalProps, () => unknown, { cancelled?: number; confirmed?: number }]

// The expected answers follow the fallbacks in `ConfirmControls`: Escape takes `onCancel` first,
// Enter takes `onSubmit` first, and each uses the other callback where its own is absent.
// `disabled` stops Enter but not Escape. With both buttons hidden the controls aren't rendered at
// all, so their key handlers are absent too.
it.each<Case>([
  ['Enter confirms', { onCancel, onConfirm }, () => press('Enter'), { confirmed: 1 }],
  ['Escape cancels', { onCancel, onConfirm }, () => press('Escape'), { cancelled: 1 }],
  ['Enter does not confirm what is disabled', { onCancel, onConfirm, disabled: true }, () => press('Enter'), {}],
  ['Escape leaves what is disabled', { onCancel, onConfirm, disabled: true }, () => press('Escape'), { cancelled: 1 }],
  ['Enter leaves a notice that can only be cancelled', { onCancel }, () => press('Enter'), { cancelled: 1 }],
  [
    'keys do nothing without buttons',
    { onCancel, onConfirm, hideCancelButton: true, hideSubmitButton: true },
    () => [press('Enter'), press('Escape')],
    {},
  ],
  [
    'Enter on a button is only that button',
    { onCancel, onConfirm },
    () => press('Enter', screen.getAllByRole('button')[0]),
    {},
  ],
  [
    'Enter in a text of several lines is only a new line',
    { onCancel, onConfirm, children: <textarea /> },
    () => press('Enter', document.querySelector('textarea')!),
    {},
  ],
  ['the overlay cancels', { onCancel, onConfirm }, clickOverlay, { cancelled: 1 }],
  ['the overlay confirms where nothing can be cancelled', { onConfirm }, clickOverlay, { confirmed: 1 }],
  ['the overlay may be dead', { onCancel, nonClickableOverlay: true }, clickOverlay, {}],
])('%s', (_, props, act, { cancelled = 0, confirmed = 0 }) => {
  render(<ConfirmModal title="Delete?" {...props} />)
  act()
  // Both counts are compared, so an answer of the wrong kind fails as well: "Escape cancels"
  // expects exactly [1, 0].
  expect([onCancel.mock.calls.length, onConfirm.mock.calls.length]).toEqual([cancelled, confirmed])
})

it('the second press of a double click on what opened a dialog neither closes nor answers it', () => {
  render(<ConfirmModal title="Delete?" {...{ onCancel, onConfirm }} />)
  const button = screen.getByRole('button', { name: 'buttons.ok' })
  // `detail` is the browser's click count: 1 for a single press, 2 for the second press of a
  // double click.
  const pressAt = (target: Element, detail: number) => {
    fireEvent.mouseDown(target, { detail })
    fireEvent.click(target, { detail })
  }
  // A 2 without a 1 before it on this dialog means that the first press landed on whatever opened
  // it, so neither the overlay nor the button may react.
  for (const target of [screen.getByRole('dialog').parentElement!, button]) pressAt(target, 2)
  expect([onCancel.mock.calls.length, onConfirm.mock.calls.length]).toEqual([0, 0])
  // Here both presses belong to the button, so each one counts and `onConfirm` is called twice.
  for (const detail of [1, 2]) pressAt(button, detail)
  expect(onConfirm).toHaveBeenCalledTimes(2)
})

// Both cases have a prevented default. The field's press is not in the `answered` set, so
// `isForDialog` refuses it. The press from the body is marked by the first dialog that answers,
// which lets the second one accept it too: two calls in total.
it('one press answers every open dialog, but not a press that a field has dealt with', () => {
  render(<input aria-label="list" onKeyDown={event => event.preventDefault()} />)
  render(<ConfirmModal title="First" onCancel={onCancel} />)
  render(<ConfirmModal title="Second" onCancel={onCancel} />)
  press('Escape', screen.getByLabelText('list'))
  expect(onCancel).not.toHaveBeenCalled()
  press('Escape')
  expect(onCancel).toHaveBeenCalledTimes(2)
})

it('confirms by itself when the time is over, unless it has gone', () => {
  vi.useFakeTimers()
  const { unmount } = render(<ConfirmModal title="Copied" autoCloseTimeout={2000} onConfirm={onConfirm} />)
  // One millisecond short of the 2000 nothing may happen; the next one fires the timer.
  vi.advanceTimersByTime(1999)
  expect(onConfirm).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(onConfirm).toHaveBeenCalledTimes(1)
  unmount()
  // Removed at once, this dialog must clear its timer: the count stays at 1 although 5000 ms go
  // by.
  render(<ConfirmModal title="Copied" autoCloseTimeout={2000} onConfirm={onConfirm} />).unmount()
  vi.advanceTimersByTime(5000)
  expect(onConfirm).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})

// The first row leaves `comesByItself` undefined, so the typed letter alone has to make the
// question unasked. The second passes true, which must win over the click just before.
it.each([
  ['while somebody writes', undefined, () => fireEvent.keyDown(screen.getByLabelText('letter'), { key: 'a' })],
  ['because others want it', true, () => fireEvent.click(screen.getByText('Send'))],
])('a question that opens %s is answered by its own buttons only, once it can be read', (_, comesByItself, act) => {
  vi.useFakeTimers()
  render(
    <>
      <textarea aria-label="letter" />
      <button type="button">Send</button>
    </>,
  )
  act()
  render(<ConfirmModal title="Delete?" description="For ever." {...{ onCancel, onConfirm, comesByItself }} />)
  const dialog = screen.getByRole('dialog', { name: 'Delete?', description: 'For ever.' })
  // A disabled fieldset also disables the buttons inside it, so nothing in the question can be
  // pressed before it has been seen.
  const isShut = () => dialog.closest('fieldset')!.disabled
  expect(isShut()).toBe(true)
  // Everything that must not answer an unasked question: Enter on the box that merely took the
  // focus, keys from elsewhere on the page, and a click on the overlay. It runs both before and
  // after the fieldset opens.
  const dare = () => {
    press('Enter', dialog)
    press('Enter')
    press('Escape')
    clickOverlay()
  }
  dare()
  // Even Escape from the dialog itself is too early while the fieldset is disabled.
  press('Escape', dialog)
  // The wrapper lets React render the state change that the timer causes before the next line
  // looks at the fieldset.
  actOn(() => void vi.advanceTimersByTime(500))
  expect(isShut()).toBe(false)
  dare()
  expect([onCancel.mock.calls.length, onConfirm.mock.calls.length]).toEqual([0, 0])
  // Once open, Escape counts from the box itself, whereas Enter would need a target other than the
  // box. The last button on the page is the dialog's submit button, so the result is one call of
  // each.
  press('Escape', dialog)
  fireEvent.click(screen.getAllByRole('button').at(-1)!)
  expect([onCancel.mock.calls.length, onConfirm.mock.calls.length]).toEqual([1, 1])
  vi.useRealTimers()
})

it('after a press beside it, Escape still answers a question that has opened by itself', () => {
  vi.useFakeTimers()
  render(<ConfirmModal comesByItself title="Read the news?" {...{ onCancel, onConfirm }} />)
  actOn(() => void vi.advanceTimersByTime(500))
  const { activeElement, body } = document
  // `fireEvent` returns false when a handler prevented the default, which for a mouse press means
  // that the focus stays where it was. The next press is then sent from the element a real browser
  // would send it from.
  const isKept = !fireEvent.mouseDown(screen.getByRole('dialog').parentElement!)
  press('Escape', isKept ? activeElement! : body) // a browser leaves nothing focused there
  expect(onCancel).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})

it.each([
  ['a row', () => fireEvent.click(screen.getByText('Clara Moreau'))],
  [
    'Enter in a field that is gone by then',
    () => {
      const field = screen.getByLabelText('name')
      fireEvent.keyDown(field, { key: 'Enter' })
      // A field reports its change after Enter; this later event must not make the dialog look
      // unasked.
      fireEvent(field, new Event('change', { bubbles: true }))
    },
  ],
])('a slow answer to %s is still what somebody has asked for', (_, act) => {
  vi.useFakeTimers()
  render(
    <>
      <div style={{ cursor: 'pointer' }}>Clara Moreau</div>
      <input aria-label="name" />
    </>,
  )
  act()
  // The dialog appears three seconds after the action, as after a slow request, and Enter must
  // still confirm it.
  vi.advanceTimersByTime(3000)
  render(<ConfirmModal title="Delete?" {...{ onCancel, onConfirm }} />)
  press('Enter')
  expect(onConfirm).toHaveBeenCalledTimes(1)
  vi.useRealTimers()
})

// The columns are the label of the field that has the focus, `comesByItself`, and where the focus
// is expected once the question is open.
it.each([
  ['leaves the focus to another panel', 'chat', true, 'chat'],
  ['takes the focus from what it covers', 'call', true, 'dialog'],
  ['takes the focus when somebody has asked for it', 'chat', false, 'dialog'],
  ['takes the focus when nothing else has it any more', 'gone', true, 'dialog'],
])('a question over a panel %s', (_, focused, comesByItself, expected) => {
  // A panel offers its own element as the place for modals. The element is kept in state, not in a
  // ref, so that the panel renders again and shows its children once the place exists.
  const Panel = ({ name, children }: { name: string; children?: ReactNode }) => {
    const [modals, setModals] = useState<HTMLElement | null>(null)
    return (
      <PanelModalPortalContext value={modals}>
        <section>
          <input aria-label={name} />
          <div ref={setModals} />
        </section>
        {modals && children}
      </PanelModalPortalContext>
    )
  }
  const show = (question?: ReactNode) => (
    <>
      <Panel name="chat" />
      <Panel name="call">{question}</Panel>
    </>
  )
  const { rerender } = render(show())
  const { unmount } = render(<input aria-label="gone" />)
  screen.getByLabelText(focused).focus()
  // Removing the focused field leaves the focus on nothing, which is the starting point of the
  // "gone" row; the other rows are not affected.
  unmount()
  rerender(show(<ConfirmModal title="Merge?" {...{ onCancel, onConfirm, comesByItself }} />))
  const dialog = screen.getByRole('dialog')
  const place = dialog.contains(document.activeElement) ? 'dialog' : document.activeElement?.getAttribute('aria-label')
  // A question that doesn't take the focus must stand inside an alert, or a screen reader would
  // not announce it.
  const isSaid = place === 'dialog' || dialog.closest('[role=alert]') !== null
  expect([place, isSaid]).toEqual([expected, true])
})
