/*
 * Fills in the invitation dialog, pressing Enter in each field, and checks that the store is asked
 * to send exactly once, after the click on the button.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { SessionStore } from 'src/stores/session/session-store'
import { SessionContext } from '../../contexts'
import { QuickInviteModal } from './QuickInviteModal'

afterEach(cleanup)

it('an invitation leaves by its button, not by Enter in one of its lines', async () => {
  const sendQuickInvite = vi.fn(async () => true)
  render(
    <SessionContext value={{ inviteStore: { sendQuickInvite, closeQuickInvite() {} } } as unknown as SessionStore}>
      <QuickInviteModal />
    </SessionContext>,
  )
  // The names rely on the order in which the dialog renders its fields; text boxes outside the
  // form are dropped.
  const [firstName, lastName, email, notes] = screen.getAllByRole('textbox').filter(field => field.closest('form'))
  const values = ['Anna', 'Berg', 'anna@klinik.co', 'Hello']
  for (const [i, field] of [firstName, lastName, email, notes].entries()) {
    fireEvent.change(field, { target: { value: values[i] } })
    fireEvent.keyDown(field, { key: 'Enter' })
  }
  const button = screen.getAllByRole('button').at(-1)!
  fireEvent.click(button)
  await vi.waitFor(() => expect(sendQuickInvite).toHaveBeenCalled())
  // Waits one more timer turn, so that a second sending, had Enter caused one, would be counted
  // too.
  await new Promise(resolve => setTimeout(resolve))
  expect(sendQuickInvite).toHaveBeenCalledTimes(1)
})
