/*
 * Lets two accounts on one simulated browser device go through asking for permission to write and
 * granting it. `startBeforeEach` fills the shared `device` and `root` before each test, so no test
 * depends on another. In the first two tests the asker's `comStatusesStore` tells whether writing
 * is allowed, while Anna's database shows whether a request is still open. The last test checks
 * that a signed-out session sends nothing more.
 */
import { expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import type { RootStore } from '../root-store'
import { startBeforeEach, type TestDevice } from '../test-device'

let device: TestDevice
let root: RootStore
startBeforeEach('browser', (...started) => {
  ;[device, root] = started
  // Code under test reads these two as globals, while the simulated browser offers them on
  // `window` only.
  for (const name of ['DOMParser', 'NodeFilter']) vi.stubGlobal(name, Reflect.get(window, name))
  vi.spyOn(root.soundsStore, 'playSound').mockReturnValue()
})

it('who is written to may answer, though others have to ask first; also what they have asked before is settled', async () => {
  const [ben, anna] = [await device.signIn(root, 'ben'), await device.signIn(root, 'anna')]
  await anna.userSettingsStore.userSetCommunicationWithConsent(true)
  const hears = vi.fn<(id: string, mayWrite: boolean) => void>()
  ben.comStatusesStore.subscribe(anna.userId, hears)
  // The refusal has to arrive first: only then does a later `true` prove that something has
  // changed.
  await vi.waitFor(() => expect(hears).toHaveBeenLastCalledWith(anna.userId, false))
  await RestApi.newQmail([anna.userId], ben.cPrivateRestData)
  const readRequest = () => anna.db.Message.read.comRequest(ben.userId)
  await vi.waitFor(async () => expect(await readRequest()).not.toBeNull())

  await anna.selectionStore.activateContactMode(await anna.contactsStore.getShortContact(ben.userId))
  anna.editorStore.restore('<p>May I take both?</p>', new Map())
  expect(await anna.communicationStore.queueOutgoingQmailCreation()).toBe(true)
  // Nobody accepted the request explicitly: Anna's own message to Ben grants the permission and
  // removes his request.
  await vi.waitFor(() => expect(hears).toHaveBeenLastCalledWith(anna.userId, true))
  await vi.waitFor(async () => expect(await readRequest()).toBeNull())
})

it('who is allowed to write while the line is down may do so once it is back, and is not asked about again', async () => {
  const [clara, anna] = [await device.signIn(root, 'clara'), await device.signIn(root, 'anna')]
  await anna.userSettingsStore.userSetCommunicationWithConsent(true)
  const hears = vi.fn<(id: string, mayWrite: boolean) => void>()
  clara.comStatusesStore.subscribe(anna.userId, hears)
  await vi.waitFor(() => expect(hears).toHaveBeenLastCalledWith(anna.userId, false))
  await RestApi.newQmail([anna.userId], clara.cPrivateRestData)
  const readRequest = () => anna.db.Message.read.comRequest(clara.userId)
  const request = await vi.waitUntil(readRequest)
  root.socketApi.disconnect()
  await vi.waitUntil(() => !anna.oRegisteredToSocket)
  const accepting = anna.communicationStore.acceptComRequest(request.id, clara.userId)
  // Keeps the acceptance pending for a while without a connection, so that it has to outlast the
  // gap instead of succeeding at once.
  await new Promise(resolve => setTimeout(resolve, 200))
  root.socketApi.connect()
  await accepting
  await vi.waitFor(() => expect(hears).toHaveBeenLastCalledWith(anna.userId, true))
  await vi.waitUntil(() => anna.oRegisteredToSocket)
  // A request that is delivered again after registration would need a moment to be stored; reading
  // at once could miss it.
  await new Promise(resolve => setTimeout(resolve, 200))
  expect(await readRequest()).toBeNull()
})

it('whoever signs out while an answer waits for the server leaves nothing behind that asks for ever', async () => {
  const anna = await device.signIn(root, 'anna')
  await vi.waitUntil(() => anna.oRegisteredToSocket)
  await root.sessionsStore.removeSession(anna.userId)
  // Spied on after the session has gone, so whatever signing out itself sends isn't counted.
  const emit = vi.spyOn(anna, 'emitSocketMessage').mockImplementation((_message, whenClosed) => {
    // The first eight calls report a closed line and invite another try; the ninth doesn't, so an
    // endless retry ends in a failed expectation instead of a hanging test.
    if (emit.mock.calls.length < 9) whenClosed()
    return false
  })
  void anna.communicationStore.acceptComRequest('request', device.server.idOf('clara')).catch(() => undefined)
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(emit).not.toHaveBeenCalled()
})
