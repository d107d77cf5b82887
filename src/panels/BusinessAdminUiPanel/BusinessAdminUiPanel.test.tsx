/*
 * Checks that the guide on approving a company account stays away until the captcha has given its
 * token, and then appears. The profile editor is mocked away, leaving the panel's own modals to
 * look at.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { observable, runInAction } from 'mobx'
import { SessionContext } from 'src/components/contexts'
import { AccountType } from 'src/core/accounts/account-types'
import type { SessionStore } from 'src/stores/session/session-store'
import { afterEach, expect, it, vi } from 'vitest'
import { BusinessAdminUiPanel } from './BusinessAdminUiPanel'

vi.mock('src/components/profile/ViewEditProfile', () => ({ ViewEditProfile: () => null }))
afterEach(cleanup)

it('what approving means is said once the captcha is solved, not below it', () => {
  // Observable, unlike the rest of the session: the change of oRlToken is what makes the observer
  // component render again.
  const _anonRlStore = observable({ oRlToken: null as string | null })
  const oPart = { accountType: AccountType.BusinessUser, _userDataValidatorStore: { _anonRlStore } }
  const editor = { editProfileStore: { oPart }, authStore: {} }
  // The account is unconfirmed and the guide is switched on, so the token is the one condition
  // still open.
  const session = {
    oCompanyAdmin: { oActiveChildAccount: { confirmed: false, userId: 'emil', editor } },
    userSettingsStore: { oShowCompanyAccountApprovalGuide: true },
  } as unknown as SessionStore
  render(
    <SessionContext value={session}>
      <BusinessAdminUiPanel />
    </SessionContext>,
  )
  expect(screen.queryByText('modal.company_account_approval_title')).toBeNull()
  // `act` has React finish rendering before the next line looks for the title; runInAction makes
  // the change a MobX action.
  act(() => {
    runInAction(() => (_anonRlStore.oRlToken = 'token'))
  })
  screen.getByText('modal.company_account_approval_title')
})
