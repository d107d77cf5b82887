import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { guestName } from 'src/core/guest-name'
import type { AuthStore } from 'src/stores/auth/auth-store'
import type { RootStore } from 'src/stores/root-store'
import { AuthStoreContext, RootContext } from '../contexts'
import { LoginGuest } from './LoginGuest'

afterEach(cleanup)

it('the name of a guest who did not get in is there after a reload, and not for whoever opens the form anew', () => {
  const show = () =>
    render(
      <RootContext value={{ settingsStore: {}, oUrlParserManagerStore: {} } as unknown as RootStore}>
        <AuthStoreContext value={{ loginStore: {} } as unknown as AuthStore}>
          <LoginGuest />
        </AuthStoreContext>
      </RootContext>,
    )
  const readName = () => screen.getByLabelText<HTMLInputElement>(/guest_name/).value
  guestName.keep('Hanna Weber')
  const { unmount } = show()
  expect([readName(), screen.queryByRole('checkbox')]).toEqual(['Hanna Weber', null])
  unmount()
  show()
  expect(readName()).toBe('')
  screen.getByRole('checkbox')
})
