/*
 * Tests that declining an applicant takes a confirmation, and that cancel buttons are disabled
 * while a request runs. A real EditProfileStore works on a reduced session and root, and open
 * loads a fixed record into it. The tests then drive the components by clicks or by setters of the
 * store, find buttons by their translation keys, and destroy the store at the end.
 */
import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { AccountType } from 'src/core/accounts/account-types'
import type { RemoteUser } from 'src/core/records/remote-records'
import { AnonRlStore } from 'src/stores/auth/anon-rl-store'
import type { RootStore } from 'src/stores/root-store'
import type { SessionStore } from 'src/stores/session/session-store'
import { DeletionStep } from 'src/stores/user-data/account-deletion'
import { EditProfileStore } from 'src/stores/user-data/edit-profile-store'
import { GuardedField } from 'src/stores/user-data/guarded-changes'
import { afterEach, expect, it, vi } from 'vitest'
import { RootContext } from '../contexts'
import { DeletionDialogs } from './DeletionDialogs'
import { GuardedDialogs } from './GuardedDialogs'
import { ProfileForm } from './ProfileForm'

afterEach(cleanup)

async function open() {
  const root = {
    settingsStore: { oGeneralSettings: { usersFields: {} }, cInterfaceLanguage: 'en' },
  } as unknown as RootStore
  const session = { _root: root, userId: '1' } as unknown as SessionStore
  // The session belongs to user 1 and the record to user 2, so the profile under test is somebody
  // else's.
  const record = { id: '2', type: AccountType.BusinessUser, attributes: { uuid: '2' } } as unknown as RemoteUser
  const anonRlStore = new AnonRlStore(root)
  anonRlStore.setRlToken('token')
  const store = new EditProfileStore(session, anonRlStore, async () => record)
  // ProfileForm takes its starting values when it mounts, so the record has to be loaded before
  // anything is rendered.
  await store.load()
  return { root, store }
}

it('an applicant is declined after one question, unless it is taken back', async () => {
  const { root, store } = await open()
  const decline = vi.fn<() => void>()
  const ignore = () => undefined
  render(
    <RootContext value={root}>
      <ProfileForm store={store} title="" onClose={ignore} onSaved={ignore} onDecline={decline} />
    </RootContext>,
  )
  // Lets promises that are already pending settle inside act, so that their state updates are
  // drawn before the first click.
  await act(async () => undefined)
  // Opens the question from the form, makes sure that this alone declines nothing, and presses the
  // named button. The search is limited to the dialog, so a button of the same name in the form
  // can't be hit by mistake.
  const answer = (name: string) => {
    fireEvent.click(screen.getByRole('button', { name: 'buttons.decline' }))
    expect(decline).not.toHaveBeenCalled()
    const dialog = screen.getByRole('dialog', { name: 'modal.decline_request_title' })
    fireEvent.click(within(dialog).getByRole('button', { name }))
    expect(screen.queryByRole('dialog')).toBeNull()
  }
  // The order matters: the check at the start of the second call also proves that cancelling the
  // first question declined nothing.
  answer('buttons.cancel')
  answer('buttons.ok')
  expect(decline).toHaveBeenCalledOnce()
  store.destroy()
})

it.each<[string, (store: EditProfileStore, isBusy: boolean) => void]>([
  ['address', ({ changes }, isBusy) => (changes.open(GuardedField.Email), changes.setFieldUpdating(isBusy))],
  ['password', ({ changes }, isBusy) => (changes.open(GuardedField.Password), changes.setFieldUpdating(isBusy))],
  [
    'code',
    ({ changes }, isBusy) => {
      // The field has to be set as well, since GuardedDialogs draws nothing without one. The
      // unconfirmed address then puts the code step in place of the address form.
      changes.open(GuardedField.Email)
      changes.setUnconfirmedEmail('ben@new.example')
      changes.setFieldUpdating(isBusy)
    },
  ],
  ['deletion', ({ deletion }, isBusy) => (deletion.setStep(DeletionStep.Password), deletion.setBusy(isBusy))],
])('what can’t be taken back says so while it is on its way: %s', async (_name, prepare) => {
  const { root, store } = await open()
  render(
    <RootContext value={root}>
      <GuardedDialogs store={store} />
      <DeletionDialogs store={store} />
    </RootContext>,
  )
  // The idle round comes first, so a button that is disabled all the time would fail too.
  // getByRole throws when it finds two matches, so this also shows that only one cancel button is
  // there.
  for (const isBusy of [false, true]) {
    act(() => prepare(store, isBusy))
    expect(screen.getByRole('button', { name: 'buttons.cancel' })).toHaveProperty('disabled', isBusy)
  }
  store.destroy()
})
