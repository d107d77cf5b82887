/*
 * Checks how often the switch asks the store for an update, using a fake session whose request
 * stays open until the test answers it.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { SessionStore } from 'src/stores/session/session-store'
import { afterEach, expect, it, vi } from 'vitest'
import { SessionContext } from '../contexts'
import { TwoFactorSwitch } from './TwoFactorSwitch'

afterEach(cleanup)

it('a second press while the first one is on its way mails no second code', async () => {
  // Replaced by the `resolve` of the latest request, so that the test decides when it ends.
  let answer = () => undefined as void
  const updateTwoFactorAuth = vi.fn(() => new Promise<void>(resolve => (answer = resolve)))
  const session = { userSettingsStore: { oTwoFactorAuth: true, updateTwoFactorAuth } } as unknown as SessionStore
  render(
    <SessionContext value={session}>
      <TwoFactorSwitch />
    </SessionContext>,
  )
  const press = () => fireEvent.click(screen.getByRole('switch'))
  press()
  press()
  expect(updateTwoFactorAuth).toHaveBeenCalledOnce()
  // Waits inside `act` so that whatever follows the resolved promise has run before the third
  // press.
  await act(async () => answer())
  press()
  expect(updateTwoFactorAuth).toHaveBeenCalledTimes(2)
})
