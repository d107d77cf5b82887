/*
 * Checks that a failed change of a book's members reaches the user as an error message. Both
 * directions run through the real menu, with a book whose one relevant method rejects.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { SessionContext } from '../../contexts'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { ContactBooksActions } from './ContactBooksActions'

afterEach(cleanup)

it.each([
  ['put into', false],
  ['taken out of', true],
])('a contact that can’t be %s a book is told of', async (_, isMember) => {
  // Replaced so that the message is recorded and not sent on.
  const tell = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  vi.spyOn(console, 'error').mockReturnValue()
  const fail = () => Promise.reject(new Error('database or disk is full'))
  // The book has only the method that this row should call. Pressing a member must lead to
  // deleteMember, pressing anyone else to createMember; the wrong choice would not give the
  // expected message.
  const book = {
    oData: { id: 'b', name: 'Heart', icon: 1 },
    oMembers: new Map(isMember ? [['anna', {}]] : []),
    [isMember ? 'deleteMember' : 'createMember']: fail,
  }
  const session = { contactBooksManagerStore: { cSortedContactBooks: [book] } }
  render(
    <SessionContext value={session as unknown as SessionStore}>
      <PopupActions openerIcon="plus" openerTooltipText="Books">
        {() => <ContactBooksActions contactId="anna" />}
      </PopupActions>
    </SessionContext>,
  )
  // The entries are drawn only once the popup is open.
  fireEvent.click(screen.getByRole('button', { name: 'Books' }))
  fireEvent.click(screen.getByText('Heart'))
  // The rejection is handled after the click returns, so the check has to wait. The raw disk error
  // must arrive as a text key.
  await vi.waitFor(() => expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.disk_full' }))
  tell.mockRestore()
})
