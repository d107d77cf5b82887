/*
 * Checks that a link which arrives late never lands in a different message. A real editor and a
 * real link store run on a bare session, while the test itself decides when the server answers.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { BaseStore } from 'src/core/base/base-store'
import { EditorStore } from '../editor/editor-store'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { UrlGeneratorStore } from './url-generator-store'

const root = { closeMainMenu: () => {} } as unknown as RootStore
const session = {
  communicationStore: { oIsInitialized: false },
  panelsStore: { showPanel: () => {} },
  selectionStore: { oSelfMode: true },
  userSettingsStore: {},
} as unknown as SessionStore
const editor = new EditorStore(root, session)
/**
 * Object.assign changes the session in place, so the editor and the store share one object
 * although the editor could only be made after it.
 */
const store = new UrlGeneratorStore(root, Object.assign(session, { editorStore: editor }))
afterEach(() => {
  store.destroy()
  editor.destroy()
})

test('a link to a conference goes into the message that it was asked for, and into no later one', async () => {
  const report = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  // One entry for each request; calling it lets that request succeed.
  const answers: (() => void)[] = []
  vi.spyOn(RestApi, 'createInviteParams').mockImplementation(
    () => new Promise(resolve => answers.push(() => resolve({ success: true, data: { params: 'x' } } as never))),
  )
  const asking = store.createVideoConferenceLink()
  expect(editor.cHasLoadingTasks).toBe(true) // it is waited for
  editor.restore('<p>For somebody else</p>', new Map())
  answers[0]()
  await asking
  expect(editor.oContent).toBe('<p>For somebody else</p>')
  expect(report.mock.calls[0][0].message).toBe('flash.errors.message_gone')

  // An empty editor spares the question before a reset. Nothing is awaited ahead of the request
  // then, so answers[1] exists as soon as the call returns.
  editor.reset()
  const again = store.createVideoConferenceLink()
  answers[1]()
  await again
  expect([editor.cIsEmpty, editor.cHasLoadingTasks]).toEqual([false, false])
})
