import { expect, it } from 'vitest'
import { findLosses } from './losses'
import type { SessionStore } from './session/session-store'

const createSession = (draft: object, calls: object[] = []) =>
  ({
    editorStore: { cIsEmpty: true, cHasLoadingTasks: false, oActiveMediaRecorderType: null, ...draft },
    jobsManagerStore: { registry: { observeJobs: () => undefined }, pendingChannels: new Map() },
    callManagerStore: { cCallsList: calls },
    communicationStore: { cUnsentQmails: [] },
  }) as unknown as SessionStore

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
