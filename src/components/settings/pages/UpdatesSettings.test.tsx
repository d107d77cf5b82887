/*
 * Checks that accepting an update first names what would be lost, and goes straight ahead when
 * nothing would be. The tests set the device with runOn before they call show, since the page
 * reads the environment while it renders. The two tables then press buttons by name and watch the
 * acceptUpdate mock that show returns. Texts are compared by the last part of their keys, so no
 * translations are needed.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { RootContext } from 'src/components/contexts'
import type { useTranslation } from 'src/components/UI/use-translation'
import type { RootStore } from 'src/stores/root-store'
import { runOn } from 'src/stores/settings/test-settings'
import { AppUpdateType } from 'src/stores/updates-store'
import { afterEach, expect, it, vi } from 'vitest'
import { UpdatesSettings } from './UpdatesSettings'

vi.mock(import('src/components/UI/use-translation'), () => {
  // 'content.descriptions.accept_update' becomes 'accept_update', which is the button name that
  // press looks for.
  const t = (key: string) => key.split('.').at(-1)
  return { useTranslation: (() => Object.assign(t, { text: t })) as unknown as typeof useTranslation }
})
afterEach(() => {
  cleanup()
  // The device set by a test outlasts the unmounted page, so the next test would inherit it
  // without this.
  runOn('browser')
})

/**
 * A non-null guestData is what makes a guest. With cIsEmpty false the editor holds a draft; jobs,
 * calls and unsent messages stay empty, so they can't add losses of their own.
 */
const createSession = (guestData: object | null, cIsEmpty: boolean) => ({
  guestData,
  isGuest: guestData !== null,
  editorStore: { cIsEmpty, cHasLoadingTasks: false, oActiveMediaRecorderType: null },
  jobsManagerStore: { registry: { observeJobs: () => undefined }, pendingChannels: new Map(), findUncopied: () => [] },
  callManagerStore: { cCallsList: [] },
  communicationStore: { cUnsentQmails: [], returned: {} },
})

function show(...sessions: object[]) {
  const acceptUpdate = vi.fn<() => void>()
  const root = {
    sessionsStore: { oSessions: new Map(sessions.map((session, i) => [i, session])) },
    updatesStore: { oUpdate: { type: AppUpdateType.Optional, version: '2.0.0' }, acceptUpdate },
  } as unknown as RootStore
  render(
    <RootContext value={root}>
      <UpdatesSettings />
    </RootContext>,
  )
  return acceptUpdate
}
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

it.each([
  ['a browser', 'browser', [createSession(null, false)], ['leave_browser', 'leave_draft']],
  ['an app that a guest uses', 'shell', [createSession({ name: 'Gina' }, true)], ['guest_session_will_end']],
] as const)('in %s an update asks first, naming what ends with it', (_, device, sessions, losses) => {
  runOn(device)
  const acceptUpdate = show(...sessions)
  press('accept_update')
  expect(acceptUpdate).not.toHaveBeenCalled()
  for (const loss of losses) expect(screen.getByRole('dialog').textContent).toContain(loss)
  press('cancel')
  // Cancelling closes the dialog without a call, and the next press has to ask again before 'ok'
  // counts.
  expect([screen.queryByRole('dialog'), acceptUpdate.mock.calls]).toEqual([null, []])
  press('accept_update')
  press('ok')
  expect(acceptUpdate).toHaveBeenCalledOnce()
})

it.each([
  ['nobody is signed in', 'browser', []],
  ['everything stays', 'shell', [createSession(null, true)]],
] as const)('where %s, it comes at once', (_, device, sessions) => {
  runOn(device)
  const acceptUpdate = show(...sessions)
  press('accept_update')
  expect(acceptUpdate).toHaveBeenCalledOnce()
})

it('a phone names its store in place of a button that could do nothing', () => {
  runOn('phone')
  show()
  expect([screen.queryAllByRole('button'), document.body.textContent]).toEqual([[], 'android_update_message'])
})
