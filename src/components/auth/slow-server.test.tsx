/*
 * Renders both code steps and looks at the fieldset around their dialog, which has to be enabled
 * from the first render on.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { AuthStore } from 'src/stores/auth/auth-store'
import { AuthStoreContext } from '../contexts'
import { TwoFactorCode } from './TwoFactorCode'
import { UnlockAccount } from './UnlockAccount'

afterEach(cleanup)

/**
 * UnlockAccount renders nothing without a name. The step is left undefined, so its code form comes
 * up and not the closing dialog.
 */
const auth = {
  loginStore: { oUsername: 'anna' },
  supportStore: { part: { oLockedAccountUsername: 'anna' } },
} as unknown as AuthStore

it.each([TwoFactorCode, UnlockAccount])(
  'however long ago somebody has pressed “Log in”, the code can be typed',
  Step => {
    render(
      <AuthStoreContext value={auth}>
        <Step />
      </AuthStoreContext>,
    )
    expect(screen.getByRole('dialog').closest('fieldset')!.disabled).toBe(false)
  },
)
