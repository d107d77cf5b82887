/*
 * Checks how the guest form treats a name kept from before: it is filled in and spares the
 * checkbox for the terms, but is gone once the form has been unmounted.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { guestName } from 'src/core/accounts/guest-name'
import type { AuthStore } from 'src/stores/auth/auth-store'
import type { RootStore } from 'src/stores/root-store'
import { AuthStoreContext, RootContext } from '../contexts'
import { LoginGuest } from './LoginGuest'

// Unmounting also makes LoginGuest forget the kept name, so no test passes one on to the next.
afterEach(cleanup)

/**
 * The empty stores mean no invitation and no captcha: the name can be edited.
 */
const show = () =>
  render(
    <RootContext value={{ settingsStore: {}, oUrlParserManagerStore: {} } as unknown as RootStore}>
      <AuthStoreContext value={{ loginStore: {} } as unknown as AuthStore}>
        <LoginGuest />
      </AuthStoreContext>
    </RootContext>,
  )
const getField = () => screen.getByLabelText<HTMLInputElement>(/guest_name/)

it('the name of a guest who did not get in is there after a reload, and not for whoever opens the form anew', () => {
  // Kept before rendering, as a page would find it after a reload.
  guestName.keep('Hanna Weber')
  const { unmount } = show()
  expect([getField().value, screen.queryByRole('checkbox')]).toEqual(['Hanna Weber', null])
  unmount()
  show()
  expect(getField().value).toBe('')
  // Throws if the checkbox is missing, and so is an assertion itself.
  screen.getByRole('checkbox')
})

it('the browser is asked not to keep the names of guests, which it would offer to the next one', () => {
  show()
  expect(getField().autocomplete).toBe('off')
})
