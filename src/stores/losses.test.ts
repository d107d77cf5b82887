import { expect, it } from 'vitest'
import { findLosses } from './losses'
import type { SessionStore } from './session/session-store'

it.each([
  ['nothing', {}, false],
  ['a text', { cIsEmpty: false }, true],
  ['a file on its way', { cHasLoadingTasks: true }, true],
  ['a recording', { oActiveMediaRecorderType: 'Audio' }, true],
])('%s %j would be lost: %s', (_, draft, expected) => {
  const session = {
    editorStore: { cIsEmpty: true, cHasLoadingTasks: false, oActiveMediaRecorderType: null, ...draft },
    jobsManagerStore: { observeJobs: () => undefined, pendingChannels: new Map() },
    communicationStore: { cUnsentQmails: [] },
  } as unknown as SessionStore
  expect(findLosses([session]).hasDraft).toBe(expected)
})
