/*
 * Drives the devices store of signed-in sessions against a test server, through the store's own
 * methods, the socket and replaced REST calls. Each test gets a new device and root store, then
 * signs in as one of the server's users. Much of the store's work is started by reactions or
 * timers and awaited by nobody, so the tests wait for observable fields to settle before they
 * compare.
 */
import { io } from 'socket.io-client'
import { afterEach, expect, it, vi } from 'vitest'
import { describeDevice } from '../../../server/test-client'
import { RestApi } from 'src/api/rest-api'
import { Environment } from 'src/core/environment/environment'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { startBeforeEach, type TestDevice } from '../test-device'
import { DeviceAction } from './device-actions'

const MINUTE = 60_000

let device: TestDevice
let root: RootStore
startBeforeEach('browser', (...started) => ([device, root] = started))
// A clock or REST call still replaced here would reach into the sign-in of the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const deviceIds = ({ devicesStore }: SessionStore) => [...devicesStore!.oDevices.keys()]
const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))

it('who has to give up a device first is signed in once it is gone, or signed out', async () => {
  const session = await device.signIn(root, 'devices', { shouldRemoveDevice: true, askSyncDevice: true })
  const { devicesStore } = session
  expect(deviceIds(session)).toHaveLength(3)
  // While a device has to go first, initialize doesn't offer copies, though askSyncDevice is set.
  expect(devicesStore!.oDeviceAction).toBeNull()
  const { deviceId } = [...devicesStore!.oDevices.values()].findLast(({ type }) => type === 'Normal')!

  devicesStore!.updateDeviceAction({ type: DeviceAction.RemoveWarning, deviceId })
  await devicesStore!.confirmDeviceAction()
  await vi.waitUntil(() => session.oRegisteredToSocket, 5000)
  expect(deviceIds(session)).not.toContain(deviceId)
  expect(devicesStore!.cCurrentDevice?.deviceId).toBe(Environment.deviceId)
  // Closing the warning clears the session's wish for copies, but the store keeps its own
  // askSyncDevice, so the offer follows once there is room.
  expect(devicesStore!.oDeviceAction?.type).toBe(DeviceAction.SyncInform)
})

it.each(['refuses', 'meets a failure'])('who has to give up a device and %s is signed out', async why => {
  const session = await device.signIn(root, 'ben', { shouldRemoveDevice: true })
  if (why === 'refuses') session.devicesStore!.closeRemoveDeviceModal()
  else {
    // The removal itself fails, so no device is created and the id passed below doesn't matter.
    await device.answer('devices', 500)
    await session.devicesStore!.removeCreateDevice('any')
  }
  await vi.waitUntil(() => session.destroyed && root.oAuthStore, 5000)
  expect(root.sessionsStore.oSessions.size).toBe(0)
  const told = [...root.notificationsStore.errors.values()].flat().map(({ message }) => message)
  expect(told.includes('flash.errors.server_error')).toBe(why !== 'refuses')
})

it('a list that the back end can’t give is asked for less and less often', async () => {
  const { devicesStore } = await device.signIn(root, 'ben')
  const ask = vi.spyOn(RestApi, 'getDevices').mockResolvedValue({ success: false, code: 500, errors: [] })
  vi.spyOn(Math, 'random').mockReturnValue(0.99)
  vi.useFakeTimers()
  void devicesStore!.getDevices()
  await vi.advanceTimersByTimeAsync(10 * MINUTE)
  // Over five calls show that it doesn't give up, under twenty that the waits grow: a steady 30
  // seconds would give about 21 calls in these ten minutes.
  expect(ask.mock.calls.length).toBeGreaterThan(5)
  expect(ask.mock.calls.length).toBeLessThan(20)
})

it('the first list counts until a newer one is here', async () => {
  const session = await device.signIn(root, 'clara')
  const devicesStore = session.devicesStore!
  // Sign-in and registration each ask for the list. Both must be done, or one of them would use up
  // an answer prepared below.
  await vi.waitUntil(() => session.oRegisteredToSocket && !devicesStore.oProcessing, 5000)
  devicesStore.setListedDevices([])
  // Taken before the spy replaces it, so that the first call still reaches the server.
  const { getDevices } = RestApi
  vi.spyOn(RestApi, 'getDevices')
    .mockImplementationOnce(getDevices)
    .mockReturnValueOnce(new Promise<never>(() => {}))
  const first = devicesStore.getDevices()
  // Never answered, so it can't be awaited. It makes the first call outdated before its answer is
  // in; that answer counts only because the list is empty.
  void devicesStore.getDevices()
  await first
  expect(deviceIds(session)).toContain(Environment.deviceId)
})

it('a mailed code confirms a change; a wrong one leaves its step open', async () => {
  // Neither may count as a Web device: blocking one of those takes it off the list, and `read`
  // would find nothing.
  const [phone, desk] = ['Phone', 'Desk'].map(name => describeDevice({ browserName: null, name }))
  for (const app of [phone, desk]) await device.server.getToken('clara', app)
  const { devicesStore } = await device.signIn(root, 'clara')
  const steps = [
    { type: DeviceAction.SyncConfirm, app: desk, result: { isSyncEnabled: true } },
    { type: DeviceAction.FavoriteConfirm, app: desk, result: { type: 'UserAssignedFavorite' } },
    { type: DeviceAction.BlockWarning, app: phone, result: { isBlocked: true } },
  ]
  for (const { type, app, result } of steps) {
    // Looks the device up anew each time, as a change replaces both the map and the record in it.
    const read = () => devicesStore!.oDevices.get(app.device_id)!
    devicesStore!.updateDeviceAction({ type, deviceId: app.device_id })
    if (type === DeviceAction.BlockWarning) await devicesStore!.confirmDeviceAction()
    // The code is requested without being awaited; read too early, the newest one could belong to
    // the step before.
    await vi.waitUntil(() => !devicesStore!.oProcessing)
    const code = await device.server.newestCode()
    const step = devicesStore!.oDeviceAction
    // Differs from the mailed code even if that happens to be 000000.
    await devicesStore!.confirmDeviceAction(code === '000000' ? '000001' : '000000')
    // The same object, not just an equal one: a refused code returns before the action is closed
    // or the device changed.
    expect(devicesStore!.oDeviceAction).toBe(step)
    expect(read()).not.toMatchObject(result)
    await devicesStore!.confirmDeviceAction(code)
    expect(devicesStore!.oDeviceAction).toBeNull()
    expect(read()).toMatchObject(result)
  }
})

it('shows which devices are online as they come and go', async () => {
  const { devicesStore } = await device.signIn(root, 'anna')
  const other = describeDevice()
  const { data } = (await device.server.logIn('anna', { device: other })).body
  await vi.waitUntil(() => devicesStore!.oDevices.has(other.device_id), 5000)
  // Signing in puts the other device on the list, but without a socket it isn't online.
  expect(devicesStore!.oOnlineDevices).toEqual([Environment.deviceId])

  const instanceId = crypto.randomUUID()
  const auth = { instanceId, deviceId: other.device_id, platform: 'Web' }
  const socket = io(device.server.url, { auth, reconnection: false })
  await vi.waitUntil(() => socket.connected, 5000)
  const pushTokens = { token: null, old_token: null, voip_token: null, old_voip_token: null }
  // Carries the same instance id as the socket above, which ties the confirmed account to that
  // connection.
  const body = { id: data.id, device_id: other.device_id, instance_id: instanceId, auto_logged_in: true, ...pushTokens }
  await device.server.call('POST registered_accounts/confirm_token', { token: data.token, body })
  await vi.waitUntil(() => devicesStore!.oOnlineDevices.includes(other.device_id), 5000)
  socket.disconnect()
  await vi.waitFor(() => expect(devicesStore!.oOnlineDevices).toEqual([Environment.deviceId]), 5000)
})

it('a device that signs in while this one connects is known at once', async () => {
  const other = describeDevice()
  const { confirmToken } = RestApi
  vi.spyOn(RestApi, 'confirmToken').mockImplementationOnce(async (...given) => {
    // The other device signs in before this session is registered, so the list fetched upon
    // registration has to bring it.
    await device.server.getToken('clara', other)
    return confirmToken(...given)
  })
  const session = await device.signIn(root, 'clara')
  await vi.waitFor(() => expect(deviceIds(session)).toContain(other.device_id))
})

it('a browser that was away for two minutes gets its device back, for each user; a failing server ends nothing', async () => {
  const creation = 'devices/create_browser'
  const sessions = [await device.signIn(root, 'anna'), await device.signIn(root, 'ben')]
  const isBack = () => sessions.every(session => session.oRegisteredToSocket)
  // Only Date is replaced: sockets, waits and `pause` go on in real time, while the time away is a
  // jump of the clock.
  vi.useFakeTimers({ toFake: ['Date'] })
  const stayAway = async (ms: number) => {
    root.socketApi.disconnect()
    await vi.waitUntil(() => sessions.every(session => !session.oRegisteredToSocket), 5000)
    expect(sessions[0].devicesStore!.oOnlineDevices).toEqual([])
    vi.setSystemTime(Date.now() + ms)
    // Real time for the deletion timer to notice the jump before the connection is back.
    await pause(1500)
    root.socketApi.connect()
    await vi.waitUntil(isBack, 10_000)
  }
  await stayAway(MINUTE)
  // A request that shouldn't be made gets the chance to arrive before none are counted. One minute
  // is half the deletion delay of 120,000 ms.
  await pause(100)
  expect(await device.countRequests(creation)).toBe(0)

  await device.answer(creation, 503, 1)
  await stayAway(2 * MINUTE)
  // One request for each of the two users, and one more for the user whose first try met the 503.
  await vi.waitFor(async () => expect(await device.countRequests(creation)).toBe(3), 10_000)
  await vi.waitUntil(() => sessions.every(({ devicesStore }) => !devicesStore!.wasDeviceDeleted), 5000)
  expect([...root.sessionsStore.oSessions.values()]).toEqual(sessions)
  expect(sessions.map(({ devicesStore }) => devicesStore!.cCurrentDevice?.deviceId)).toEqual(
    sessions.map(() => Environment.deviceId),
  )

  // A refusal isn't tried again: it ends the session of the user who meets it, and the other one
  // stays.
  await device.answer(creation, 422, 1)
  await stayAway(2 * MINUTE)
  await vi.waitUntil(() => root.sessionsStore.oSessions.size === 1, 5000)
})
