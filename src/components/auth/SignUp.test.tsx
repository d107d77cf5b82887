/*
 * Walks a visitor through the first choice of an account type, with a real AuthStore on a bare
 * root, and expects an explanation that can be closed.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { AuthStore } from 'src/stores/auth/auth-store'
import type { RootStore } from 'src/stores/root-store'
import { afterEach, expect, it } from 'vitest'
import { AuthStoreContext, RootContext } from '../contexts'
import { SignUp } from './SignUp'

afterEach(cleanup)

it('whoever chooses a type of account is told what it is for, also the first time', async () => {
  const root = {
    settingsStore: { oGeneralSettings: { usersFields: {} }, cInterfaceLanguage: 'en' },
    sessionsStore: { cActiveSession: null },
    oUrlParserManagerStore: { oUrlComParserStore: null, oUrlAuthParserStore: null },
  } as unknown as RootStore
  const auth = new AuthStore(root)
  const store = await auth.registerStore.use()
  // Without a token Registration keeps the list of types on screen even after a choice, so it is
  // set before rendering.
  store._userDataValidatorStore._anonRlStore.setRlToken('token')
  render(
    <RootContext value={root}>
      <AuthStoreContext value={auth}>
        <SignUp onOpenChange={() => undefined} />
      </AuthStoreContext>
    </RootContext>,
  )
  fireEvent.click(await screen.findByRole('button', { name: /account_type_private/ }))
  screen.getByRole('dialog', { name: /private_modal/ })
  fireEvent.click(screen.getByRole('button', { name: 'buttons.ok' }))
  // queryByRole gives null for a missing dialog, where getByRole would throw.
  expect(screen.queryByRole('dialog')).toBeNull()
})
