/*
 * Checks what ending sessions would lose and whether a closing window has to stay open. The
 * sessions are partial fakes that hold just the fields the loss functions read, and each test
 * overrides the part it is about. Tests whose result depends on the platform choose it with runOn
 * first; drafts and calls are judged alike everywhere, so their tests don't.
 */
import { JobType } from 'src/core/records/job-enums'
import { observable, runInAction } from 'mobx'
import { expect, it, vi } from 'vitest'
import { findLosses, keepsWindow, losesAnything } from './losses'
import type { RootStore } from './root-store'
import type { SessionStore } from './session/session-store'
import { runOn } from './settings/test-settings'

/**
 * One object serves both places below, because the composer's message is recognised by identity,
 * not by its id.
 */
const inComposer = { id: 'returned' }
/**
 * By default one message counts as unsent: of the two listed, the one in the composer is left out.
 */
const createSession = (draft: object, calls: object[] = []) =>
  ({
    editorStore: { cIsEmpty: true, cHasLoadingTasks: false, oActiveMediaRecorderType: null, ...draft },
    jobsManagerStore: {
      registry: { observeJobs: () => undefined },
      pendingChannels: new Map(),
      findUncopied: () => ['Phone'],
    },
    callManagerStore: { cCallsList: calls },
    communicationStore: { cUnsentQmails: [{ id: 'written' }, inComposer], returned: { oInComposer: inComposer } },
    isGuest: false,
  }) as unknown as SessionStore

it.each([
  ['that waits here', {}, 1],
  ['that another own device has left to this one', { deviceId: 'phone' }, 0],
  ['that another own device has taken over', { takenBy: 'phone' }, 0],
])('a delivery %s is counted so often: %j, %d', (_, changes, expected) => {
  runOn('browser')
  const job = { type: JobType.DeliverQmailToExternalUser, messageId: 'm', ...changes }
  const session = createSession({})
  // With the unsent messages emptied below, the count can come from this job alone.
  session.jobsManagerStore.pendingChannels.set('ben', { jobs: new Map([['job', job]]) } as never)
  Object.assign(session.communicationStore, { cUnsentQmails: [] })
  expect(findLosses([session]).messages).toBe(expected)
})

// A guest's data end with the session even in an app, so the third row equals the browser's.
it.each([
  ['a browser', 'browser', false, { messages: 1, waiting: 0, uncopied: 'Phone' }],
  ['an app', 'shell', false, { messages: 0, waiting: 1, uncopied: '' }],
  ['a guest’s app', 'shell', true, { messages: 1, waiting: 0, uncopied: 'Phone' }],
] as const)(
  '%s tells what becomes of messages that have not left, or are nowhere else yet',
  (_, device, isGuest, expected) => {
    runOn(device)
    expect(findLosses([Object.assign(createSession({}), { isGuest })])).toMatchObject(expected)
  },
)

it.each([
  ['nothing', {}, false],
  ['a text', { cIsEmpty: false }, true],
  ['a file on its way', { cHasLoadingTasks: true }, true],
  ['a recording', { oActiveMediaRecorderType: 'Audio' }, true],
])('%s %j would be lost: %s', (_, draft, expected) => {
  expect(findLosses([createSession(draft)]).hasDraft).toBe(expected)
})

it.each([
  ['one that runs or waits', [{ cIsIncoming: true }, { cIsIncoming: false }], true],
  ['one that only rings', [{ cIsIncoming: true }], false],
])('of calls, %s is lost: %s', (_, calls, expected) => {
  expect(findLosses([createSession({}, calls)]).hasCall).toBe(expected)
})

// With nothing unsent or uncopied, findLosses reports only zeros, empty text and false; the true
// for the second session comes from isGuest alone.
it('closing an app is worth a question where a guest has used it, though all has been sent', () => {
  runOn('shell')
  const closed = [false, true].map(isGuest => {
    const session = Object.assign(createSession({}), { isGuest })
    Object.assign(session.communicationStore, { cUnsentQmails: [] })
    Object.assign(session.jobsManagerStore, { findUncopied: () => [] })
    return losesAnything([session])
  })
  expect(closed).toEqual([false, true])
})

it('a window that is closed while users are being signed out closes once they are: none is back with the next start', async () => {
  // It has to be observable: keepsWindow waits with when, which notices the count falling from 2
  // to 0 only through MobX.
  const sessionsStore = observable({ oEnding: 2, oSessions: new Map() })
  const root = { sessionsStore, quitApp: vi.fn(async () => undefined), setQuitPrompt: vi.fn() }
  const close = () => keepsWindow(root as unknown as RootStore)
  const end = () => runInAction(() => sessionsStore.oEnding--)
  expect(close()).toBe(true)
  end()
  // Lets pending promise callbacks run, so that quitting too early, at a count of 1, would show.
  await Promise.resolve()
  expect(root.quitApp).not.toHaveBeenCalled()
  end()
  await vi.waitFor(() => expect(root.quitApp).toHaveBeenCalledOnce())
  // The array calls close first and reads the prompt's calls afterwards, so this last attempt is
  // covered, too.
  expect([close(), root.setQuitPrompt.mock.calls]).toEqual([false, []])
})
