import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { AccountType } from 'src/core/account-types'
import type { RemoteUser } from 'src/core/remote-records'
import { AnonRlStore } from 'src/stores/auth/anon-rl-store'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { EditProfileStore } from 'src/stores/user-data/edit-profile-store'
import { afterEach, expect, it, vi } from 'vitest'
import { RootContext } from '../contexts'
import { ProfileForm } from './ProfileForm'

afterEach(cleanup)

it('an applicant is declined after one question, unless it is taken back', async () => {
  const root = {
    settingsStore: { oGeneralSettings: { usersFields: {} }, cInterfaceLanguage: 'en' },
  } as unknown as RootStore
  const session = { _root: root, userId: '1' } as unknown as SessionStore
  const record = { id: '2', type: AccountType.BusinessUser, attributes: { uuid: '2' } } as unknown as RemoteUser
  const anonRlStore = new AnonRlStore(root)
  anonRlStore.setRlToken('token')
  const store = new EditProfileStore(session, anonRlStore, async () => record)
  await store.load()
  const decline = vi.fn<() => void>()
  const ignore = () => undefined
  render(
    <RootContext value={root}>
      <ProfileForm store={store} title="" onClose={ignore} onSaved={ignore} onDecline={decline} />
    </RootContext>,
  )
  await act(async () => undefined)
  const answer = (name: string) => {
    fireEvent.click(screen.getByRole('button', { name: 'buttons.decline' }))
    expect(decline).not.toHaveBeenCalled()
    const dialog = screen.getByRole('dialog', { name: 'modal.decline_request_title' })
    fireEvent.click(within(dialog).getByRole('button', { name }))
    expect(screen.queryByRole('dialog')).toBeNull()
  }
  answer('buttons.cancel')
  answer('buttons.ok')
  expect(decline).toHaveBeenCalledOnce()
  store.destroy()
})
