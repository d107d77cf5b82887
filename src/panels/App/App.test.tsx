/*
 * Checks what happens to the window of a signed-in user when a mandatory update is announced: what
 * lies below keeps its state but gets neither focus nor keys until the update is put off. Each
 * test passes start the content of the window, which is rendered with a hand-made root store, and
 * calls announce when the update is to come.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { action, observable, runInAction } from 'mobx'
import type { JSX } from 'react'
import { RootContext } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import type { RootStore } from 'src/stores/root-store'
import { type AppUpdate, AppUpdateType } from 'src/stores/updates-store'
import { afterEach, expect, it, vi } from 'vitest'
import { App } from './App'
import { privateWindow } from './private-window'

vi.mock(import('../Header/Header'), () => ({ Header: () => null }) as never)
vi.mock(import('src/components/settings/SettingsMenu/UpdateLosses'), () => ({ UpdateLosses: () => null }) as never)
afterEach(cleanup)

/** The window of somebody who is signed in, and what announces an update there. */
function start(Private: () => JSX.Element) {
  // This object is shared by the whole module, so it has to be set before App is rendered.
  privateWindow.Private = Private
  const session = { userId: '1' }
  // With deep off, MobX keeps the update as the plain object it was given. The action may name
  // updatesStore, because it runs only after the assignment is done.
  const updatesStore = observable(
    {
      oUpdate: null as AppUpdate | null,
      oPostponed: false,
      postponeUpdate: action(() => (updatesStore.oPostponed = true)),
    },
    {},
    { deep: false },
  )
  // The cast further down hides whatever is missing here, so a store that App newly reads shows up
  // as a failure at run time, not as a type error.
  const root = {
    updatesStore,
    sessionsStore: { oSessions: new Map([['1', session]]), cActiveSession: session },
    notificationsStore: {},
    oUrlParserManagerStore: { cMergedValidateErrors: [] },
    ...{ socketApi: {}, settingsStore: { cLanguage: 'en' } },
  }
  // Two siblings, so that the first can become inert without the dialog, which has to stay outside
  // it.
  document.body.innerHTML = '<div id="root"></div><div id="modal"></div>'
  const container = document.getElementById('root')!
  render(
    <RootContext value={root as unknown as RootStore}>
      <App />
    </RootContext>,
    { container },
  )
  const announce = () =>
    act(() => runInAction(() => void (updatesStore.oUpdate = { type: AppUpdateType.Mandatory, version: '2.0.0' })))
  return { container, announce }
}

it('an update lies over what somebody has typed, which nobody reaches until they put it off', async () => {
  const { container, announce } = start(() => <input aria-label="First name" />)
  const field = screen.getByLabelText<HTMLInputElement>('First name')
  field.focus()
  fireEvent.change(field, { target: { value: 'Ann' } })
  announce()
  const dialog = await screen.findByRole('dialog')
  expect([field.closest('[inert]'), dialog.closest('[inert]')]).toEqual([container, null])
  expect(dialog.contains(document.activeElement)).toBe(true)

  fireEvent.click(screen.getAllByRole('button')[0])
  expect(screen.getByLabelText<HTMLInputElement>('First name').value).toBe('Ann')
  expect(field.closest('[inert]')).toBeNull()
  await vi.waitFor(() => expect(document.activeElement).toBe(field))
})

it('no key answers a question that an update has covered, until that was put off', async () => {
  const answer = vi.fn<(isYes: boolean) => void>()
  const { announce } = start(() => (
    <ConfirmModal comesByItself={false} onCancel={() => answer(false)} onConfirm={() => answer(true)} />
  ))
  // The focused element is looked up at each press, so a key lands wherever the focus is by then.
  const press = (key: string) => fireEvent.keyDown(document.activeElement!, { key })
  announce()
  press('Enter')
  // The update hears a key only once people may have noticed it.
  await vi.waitFor(() => {
    // Repeated until one dialog is left. An Escape too many would reach the question and answer it
    // with false, which the check below would notice.
    press('Escape')
    expect(screen.getAllByRole('dialog')).toHaveLength(1)
  })
  expect(answer).not.toHaveBeenCalled()
  // The question listens again, and a single call shows that the earlier Enter was not kept for
  // later.
  press('Enter')
  expect(answer).toHaveBeenCalledExactlyOnceWith(true)
})
