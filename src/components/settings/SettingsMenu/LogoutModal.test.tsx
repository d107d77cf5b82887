/*
 * Tests which lines the logout dialog shows, depending on the device, on guests and on how many
 * sessions there are. runOn sets the device, ask renders the dialog with reduced sessions, and
 * read collects the lines in the order they appear. Translations are mocked, so the expectations
 * name keys and not wording.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { RootContext } from 'src/components/contexts'
import type { useTranslation } from 'src/components/UI/use-translation'
import { IframeNavigatorStore } from 'src/stores/web-apps/iframe-navigator-store'
import type { RootStore } from 'src/stores/root-store'
import { runOn } from 'src/stores/settings/test-settings'
import { afterEach, expect, it, vi } from 'vitest'
import { LogoutDialog } from './LogoutModal'

vi.mock(import('src/components/UI/use-translation'), () => {
  // Returns the last part of the key followed by the option values:
  // content.descriptions.delete_before_copied with the devices "Phone" gives
  // "delete_before_copied: Phone".
  const t = (key: string, options?: object) => [key.split('.').at(-1), ...Object.values(options ?? {})].join(': ')
  return { useTranslation: (() => Object.assign(t, { text: t })) as unknown as typeof useTranslation }
})
// The device set by runOn outlasts a single test, so it is put back to the browser.
afterEach(() => {
  cleanup()
  runOn('browser')
})

const createSession = (isGuest = false) => ({
  isGuest,
  guestData: isGuest ? { name: 'Max' } : null,
  editorStore: { cIsEmpty: true, cHasLoadingTasks: false, oActiveMediaRecorderType: null },
  jobsManagerStore: {
    registry: { observeJobs: () => undefined },
    pendingChannels: new Map(),
    // Each session reports a device here, yet the app case without a guest expects no line about
    // deletion: whether it appears depends on the device and the guest, not on this list alone.
    findUncopied: () => ['Phone'],
  },
  callManagerStore: { cCallsList: [] },
  communicationStore: { cUnsentQmails: [], returned: {} },
})

function ask(sessions = [createSession()]) {
  const sessionsStore = {
    cActiveSession: sessions[0],
    cHasSingleSession: sessions.length === 1,
    oSessions: new Map(sessions.map((session, i) => [i, session])),
  }
  render(
    <RootContext value={{ sessionsStore } as unknown as RootStore}>
      <LogoutDialog onClose={() => undefined} />
    </RootContext>,
  )
}
/**
 * Picks the lines by how their keys begin, which leaves out the title and the labels of the radio
 * buttons.
 */
const read = () => screen.getAllByText(/^(leave|delete|guest)_/).map(({ textContent }) => textContent)

it.each([
  ['a browser: all of it goes', 'browser', false, ['leave_browser', 'delete_before_copied: Phone']],
  ['an app: all of it stays, in clear', 'shell', false, ['leave_stored']],
  [
    'an app that a guest has used: nothing stays',
    'shell',
    true,
    ['delete_before_copied: Phone', 'guest_session_will_end: Max'],
  ],
] as const)('who logs out reads what becomes of messages and files in %s', (_, device, isGuest, lines) => {
  runOn(device)
  ask([createSession(isGuest)])
  expect(read()).toEqual(lines)
})

it('who logs out beside others, or where logins outlast the page, reads that web apps may stay logged in', () => {
  // The instance isn't kept: creating it is enough for the dialog to mention web apps.
  new IframeNavigatorStore({ id: '1', name: 'Records', url: 'https://records.example/' })
  ask()
  expect(read()).toContain('leave_web_apps')
  cleanup()

  // Until here the line appears although the single session counts as logging out of all. With
  // this property in place it depends on the choice: it is there for one session of two and goes
  // away once all are chosen.
  Object.assign(HTMLIFrameElement.prototype, { credentialless: false }) // as browsers have it that can part with them
  ask([createSession(), createSession()])
  expect(read()).toContain('leave_web_apps')
  fireEvent.click(screen.getByLabelText('logout_all'))
  expect(read()).not.toContain('leave_web_apps')
})
