/*
 * Checks which gestures open or choose a contact, which sign its avatar carries and when its
 * pictures are read. Gestures run on fake timers, because a resting finger counts only after a
 * while, and two shared mocks record what they set off. Those rows render without a session; the
 * tests for blocking and pictures pass one through SessionContext that holds just the fields they
 * need. The signs are mostly checked by calling getStatusBadge directly.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { DeliverStatus } from 'src/core/records/message-enums'
import type { ShortContact } from 'src/storage/records'
import type { SessionStore } from 'src/stores/session/session-store'
import { SessionContext } from '../../contexts'
import { type ContactItemConfig, getStatusBadge } from './contact-item'
import { ContactItem } from './ContactItem'

// A row left over from an earlier test would give getByText two matches for the same name, which
// makes it throw. The real clock is put back for tests that don't ask for the fake one.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const ines: ShortContact = { id: '1'.repeat(16), updatedAt: 0, accountType: AccountType.Private, name: 'Marten' }
/**
 * Both fields change, because the row recognizes a guest by the id while getDetails goes by the
 * account type.
 */
const guest: ShortContact = { ...ines, id: '1'.repeat(20), accountType: AccountType.Guest }
const onClick = vi.fn()
const onAvatarClick = vi.fn()

/** Which handlers ran after a click on the row, a click on the avatar and a resting finger. */
function tryAll(contact: ShortContact, config: ContactItemConfig) {
  vi.useFakeTimers()
  render(<ContactItem contactData={contact} config={config} onClick={onClick} onAvatarClick={onAvatarClick} />)
  const name = screen.getByText('Marten')
  // Class names are matched by a part of them, since CSS modules may add to the names in the
  // stylesheet.
  const avatar = name.closest('div[class*=item]')!.querySelector('div[class*=avatar]')!
  return [
    () => fireEvent.click(name),
    () => fireEvent.click(avatar),
    () => {
      fireEvent.touchStart(name)
      // Long enough for the hold to fire; act lets React finish the updates that the timer causes.
      act(() => void vi.advanceTimersByTime(1000))
      fireEvent.touchEnd(name)
    },
  ].map(gesture => {
    // The three gestures share one rendered row, so the calls of the one before must not count for
    // the next.
    onClick.mockClear()
    onAvatarClick.mockClear()
    gesture()
    // A mock without calls gives 0, which the filter drops, so a gesture without effect yields ''.
    // A click on the avatar that also reached the row would yield 'open choose' and fail.
    return [onClick.mock.calls.length && 'open', onAvatarClick.mock.calls.length && 'choose'].filter(Boolean).join(' ')
  })
}

// Even where choosing is barred, a click on the avatar yields '' and not 'open': it must stop
// there and not fall through to the row.
it.each<[string, ShortContact, ContactItemConfig, string[]]>([
  ['a contact', ines, {}, ['open', 'choose', 'choose']],
  ['a deleted contact', { ...ines, deleted: true }, {}, ['open', '', '']],
  ['an offline guest', guest, {}, ['open', '', '']],
  ['an offline guest while several are chosen', guest, { showCheckmark: true }, ['', '', '']],
])('%s: click, click on the avatar, resting finger', (_name, contact, config, expected) => {
  expect(tryAll(contact, config)).toEqual(expected)
})

it('a finger that moves on scrolls, and a press that has chosen is no click any more', () => {
  vi.useFakeTimers()
  onAvatarClick.mockClear()
  render(<ContactItem contactData={ines} onAvatarClick={onAvatarClick} />)
  const name = screen.getByText('Marten')
  fireEvent.touchStart(name)
  fireEvent.touchMove(name)
  // Twice the time that is enough for a hold, and still nothing may be chosen, since the move has
  // called it off.
  act(() => void vi.advanceTimersByTime(2000))
  expect(fireEvent.touchEnd(name)).toBe(true)
  expect(onAvatarClick).not.toHaveBeenCalled()
  fireEvent.touchStart(name)
  act(() => void vi.advanceTimersByTime(1000))
  // fireEvent returns false when a handler has prevented the default. That is what keeps the
  // browser from sending a click after the touch, which would open the contact just chosen.
  expect(fireEvent.touchEnd(name)).toBe(false)
})

const delivery = { showDeliverStatus: true }
// Undefined stands for no sign at all. The failed row has a delivery time as well, so it shows
// that the failure decides.
it.each<[string, Partial<ShortContact>, ContactItemConfig, string | undefined]>([
  ['pending', {}, delivery, 'pending'],
  ['delivered', { statuses: { deliverTime: 1 } }, delivery, 'delivered'],
  [
    'failed after a delivery',
    { statuses: { deliverTime: 1, deliverStatus: DeliverStatus.Failed } },
    delivery,
    'expired',
  ],
  ['an address', { accountType: AccountType.Email }, delivery, undefined],
  [
    'deleted and blocked',
    { deleted: true, statuses: { blocked: true } },
    { showDeleted: true, showBlocked: true },
    'plain',
  ],
  ['blocked, not asked for', { statuses: { blocked: true } }, {}, undefined],
])('the sign of a contact: %s', (_name, facts, config, look) => {
  expect(getStatusBadge({ ...ines, ...facts }, config)?.look).toBe(look)
})

it('who was just blocked has a lock wherever they are listed', () => {
  // The contact has no statuses of its own here, so a lock can come from the store's set alone.
  const countLocks = (blocked: string[]) => {
    const session = { contactsStore: { oBlocks: new Set(blocked) }, userSettingsStore: {} } as unknown as SessionStore
    const { container, unmount } = render(
      <SessionContext value={session}>
        <ContactItem contactData={ines} config={{ showBlocked: true }} />
      </SessionContext>,
    )
    // A trashcan would have the plain look too, but this contact isn't deleted, so each match is a
    // lock.
    const count = container.querySelectorAll('svg[class*=plain]').length
    unmount()
    return count
  }
  expect([[], [ines.id]].map(countLocks)).toEqual([0, 1])
})

it('a row of a long list reads the pictures of its contact, and anew when these may have changed', async () => {
  const readPictures = vi.fn(async () => ({ avatar: 'data:first' }))
  const session = { contactsStore: { oBlocks: new Set(), readPictures }, userSettingsStore: {} }
  const draw = (contact: ShortContact) => (
    <SessionContext value={session as unknown as SessionStore}>
      <ContactItem contactData={contact} />
    </SessionContext>
  )
  const { container, rerender } = render(draw(ines))
  // The pictures arrive after the render, so this tries again until the address appears or time
  // runs out.
  const showsPicture = (address: string) => vi.waitFor(() => expect(container.innerHTML).toContain(address))
  expect(readPictures).not.toHaveBeenCalled()
  rerender(draw({ ...ines, hasStoredPictures: true }))
  await showsPicture('data:first')
  readPictures.mockResolvedValue({ avatar: 'data:second' })
  // Equal facts in a new object: the change of identity alone has to bring about another read.
  rerender(draw({ ...ines, hasStoredPictures: true }))
  await showsPicture('data:second')
})
