/*
 * Tries out how sessions register on the socket they share, against a test server whose answers
 * and connections the tests disturb. What the app sends is collected in `sent` through a debug
 * hook, and what a session hears of others in the arrays that `watch` returns. The hook is set
 * before the device starts, so that messages of the start are collected as well. Most waiting is
 * done by polling, because registration goes on in the background after a sign-in or a
 * reconnection.
 */
import { io } from 'socket.io-client'
import { beforeEach, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { appDebug } from 'src/core/base/debug'
import { Environment } from 'src/core/environment/environment'
import type { RootStore } from '../root-store'
import { startBeforeEach, type TestDevice } from '../test-device'
import type { SessionStore } from './session-store'

const CONFIRMATION = 'registered_accounts/confirm_token'

let device: TestDevice
let root: RootStore
let sent: { type: string; channel: string; userId?: string }[]
beforeEach(() => {
  sent = []
  appDebug.SocketMessages = ({ isOut, name, value }) => {
    if (isOut) sent.push({ type: name, ...(value as { channel: string }) })
  }
})
startBeforeEach('browser', (...started) => ([device, root] = started))

/**
 * Several sessions talk over one socket, so the channel, which is the user's id, tells whose
 * message it was. `sent` is looked up at each call, because tests put a new array in its place.
 */
const sentBy = (session: SessionStore, type: string) =>
  sent.filter(message => message.type === type && message.channel === session.userId)

/** What a session hears about somebody's presence. */
function watch(session: SessionStore, { userId }: SessionStore) {
  // The caller gets the array itself, which goes on growing, so one comparison after another can
  // be made on the whole history.
  const heard: boolean[] = []
  session.usersStatusesStore.subscribe(userId, (_userId: string, status: boolean) => void heard.push(status))
  return heard
}

it('two people on one device hear each of the other, and nothing that is not for them', async () => {
  const anna = await device.signIn(root, 'anna')
  const ben = await device.signIn(root, 'ben')
  const [annaHears, benHears] = [watch(anna, ben), watch(ben, anna)]
  // `watch` reads nothing but `userId` from its second argument, so an object with the id will do
  // for somebody who has no session yet.
  const annaHearsOfClara = watch(anna, { userId: device.server.idOf('clara') } as SessionStore)
  await vi.waitFor(() => expect([annaHears, benHears, annaHearsOfClara]).toEqual([[true], [true], [false]]))

  const clara = await device.signIn(root, 'clara')
  await vi.waitFor(() => expect(annaHearsOfClara).toEqual([false, true]))
  await root.sessionsStore.removeSession(clara.userId)
  await root.sessionsStore.removeSession(ben.userId)
  await vi.waitFor(() =>
    expect([annaHears, annaHearsOfClara]).toEqual([
      [true, false],
      [false, true, false],
    ]),
  )
  expect(benHears).toEqual([true])
})

it('while the connection keeps breaking one confirmation runs; presence is off, then asked for again', async () => {
  const anna = await device.signIn(root, 'anna')
  const ben = await device.signIn(root, 'ben')
  const heard = watch(anna, ben)
  await vi.waitFor(() => expect(heard).toEqual([true]))
  const turnRequests = sentBy(anna, 'c:gtco').length

  await device.answer(CONFIRMATION, 503, 100)
  // Each reconnection starts a new confirmation for both sessions and raises `registrationRun`, on
  // which the older ones, still pausing between tries, give up.
  for (let count = 0; count < 5; count++) await device.dropConnection(root)
  expect(heard).toEqual([true, false])
  expect(anna.oRegisteredToSocket).toBe(false)
  sent = []
  // Asked for while unregistered, this goes nowhere for now. The store has to remember it: the id
  // turns up after ben's once the session is registered again.
  anna.usersStatusesStore.subscribe('1000000000000001', () => undefined)
  expect(sent).toEqual([])
  // Two sign-ins and five reconnections of two sessions make 2 + 5 × 2 = 12 requests.
  await vi.waitFor(async () => expect(await device.countRequests(CONFIRMATION)).toBeGreaterThanOrEqual(12))
  const before = await device.countRequests(CONFIRMATION)
  await device.server.control('DELETE answers')
  // The next try may be more than five seconds away (`delayMs` plus jitter), hence the long limit.
  await vi.waitUntil(() => anna.oRegisteredToSocket && ben.oRegisteredToSocket, 10_000)
  await vi.waitFor(() => expect(heard).toEqual([true, false, true]))
  // One request for each of the two sessions. Had the confirmations of the earlier connections
  // gone on, there would be more.
  expect(await device.countRequests(CONFIRMATION)).toBe(before + 2)
  expect(sentBy(anna, 'c:suso').map(({ userId }) => userId)).toEqual([ben.userId, '1000000000000001'])
  expect([turnRequests, sentBy(anna, 'c:gtco').length]).toEqual([1, 0])
})

it('asks for TURN credentials once in ten seconds, and not while the old ones are good', async () => {
  const anna = await device.signIn(root, 'anna')
  await vi.waitUntil(() => anna.userSettingsStore.oTurnCredentials)
  sent = []
  anna.actualizeTurnCredentials()
  expect(sent).toEqual([])

  // `Date` stays real, because the expiry is compared with the clock; the switch comes after the
  // sign-in, whose own timers have to run.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const emit = vi.spyOn(root.socketApi, 'emit').mockReturnValue(true) // no answer comes
  anna.userSettingsStore.setTurnCredentials({ username: '', password: '', expireAt: Date.now() - 1 })
  anna.actualizeTurnCredentials()
  // At 9999 ms the first request is still being waited for, so the second call returns early. One
  // millisecond later the timeout of 10,000 ms ends the wait, and the third call sends again.
  vi.advanceTimersByTime(9999)
  anna.actualizeTurnCredentials()
  expect(emit).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(1)
  anna.actualizeTurnCredentials()
  expect(emit).toHaveBeenCalledTimes(2)
  // Lets the second wait run out on the fake clock. Its timer would not fire after the return to
  // real ones, and the flag would hold back the requests below.
  vi.advanceTimersByTime(10_000)
  vi.useRealTimers()

  emit.mockRestore()
  await device.dropConnection(root)
  anna.actualizeTurnCredentials() // asks nobody, and keeps the next registration from nothing
  await vi.waitFor(() => expect(anna.userSettingsStore.oTurnCredentials?.username).not.toBe(''), 5000)
})

it('confirms nothing while another device has to be removed first', async () => {
  const before = await device.countRequests(CONFIRMATION)
  const anna = await device.signIn(root, 'anna', { shouldRemoveDevice: true })
  await device.dropConnection(root)
  expect(await device.countRequests(CONFIRMATION)).toBe(before)
  const whenClosed = vi.fn<() => void>()
  const ask = () => anna.send(CommonSocketMessage.GetBlocksOut, whenClosed, {})
  expect([ask(), whenClosed.mock.calls.length]).toEqual([false, 1]) // the server would drop it
  // Nothing else is called here: the change alone has to set the registration going.
  anna.setShouldRemoveDevice(false)
  await vi.waitUntil(() => anna.oRegisteredToSocket, 5000)
  expect([ask(), whenClosed.mock.calls.length]).toEqual([true, 1])
})

it('a call that begins while the server confirms once more goes on', async () => {
  const [anna, ben] = [await device.signIn(root, 'anna'), await device.signIn(root, 'ben')]
  await vi.waitUntil(() => anna.oRegisteredToSocket)
  vi.spyOn(root.soundsStore, 'playSound').mockReturnValue()
  vi.spyOn(console, 'info').mockReturnValue() // there is no microphone
  const { callManagerStore: calls } = anna
  await calls.makeCall(false, undefined, [ben.userId])
  const [call] = calls.cCallsList
  // The list has left the server before it heard of the call.
  await anna.handleMessageRegisteredSessionIn({ calls: [], intDevices: [], requests: [], blocksVersion: 0 })
  expect([call.destroyed, calls.cCallsList.length]).toEqual([false, 1])
})

it('a stranger who connects with the device id meanwhile hears nothing, and keeps nobody out', async () => {
  const anna = await device.signIn(root, 'anna')
  root.socketApi.incrementRequestOffline()
  // The device id is the app's own, but the instance id is another one. Confirmations carry the
  // instance id, which keeps the two connections apart.
  const auth = { instanceId: crypto.randomUUID(), deviceId: Environment.deviceId, platform: 'Web' }
  const stranger = io(device.server.url, { auth, reconnection: false })
  const heard: string[] = []
  stranger.onAny((type: string) => heard.push(type))
  await vi.waitUntil(() => stranger.connected, 5000)

  const before = await device.countRequests(CONFIRMATION)
  await anna.registerOnSocket()
  expect(await device.countRequests(CONFIRMATION)).toBe(before) // nothing is confirmed over a connection that is down
  root.socketApi.decrementRequestOffline()
  await vi.waitUntil(() => anna.oRegisteredToSocket, 5000)
  // This message goes out last and serves as a mark: once the stranger has it, anything sent to
  // them before should have arrived too.
  await device.server.control('POST emit', { type: 'c:dui' })
  await vi.waitUntil(() => heard.includes('c:dui'))
  expect([heard, root.socketApi.oDeviceBlocked]).toEqual([['c:aui', 'c:dui'], false])
  stranger.disconnect()
})

it('renews an expired token once for ten calls that meet it together', async () => {
  const anna = await device.signIn(root, 'anna')
  const old = anna.oToken
  await device.server.control('POST expire-session', { account: 'anna' })
  // The ten requests start together, so they meet the expired token before a new one is there, and
  // have to share one renewal.
  const answers = await Promise.all(Array.from({ length: 10 }, () => RestApi.getMyProfile(anna.cPrivateRestData)))
  expect(answers.map(({ success }) => success)).toEqual(Array.from({ length: 10 }, () => true))
  expect(await device.countRequests('en/sessions/refresh_token')).toBe(1)
  expect(anna.oToken).not.toBe(old)
  expect([...root.sessionsStore.oSessions.values()]).toEqual([anna])
})

it('a server that restarts while somebody signs in keeps nobody out for good', async () => {
  const login = await device.logIn('anna')
  await device.server.control('POST answer', { path: '/api/registered_accounts/me', delayMs: 300 })
  const signingIn = root.sessionsStore.createSession(login)
  // After 100 ms of the 300 the profile request is still under way, so the restart cuts it off in
  // the middle of the sign-in.
  await new Promise(resolve => setTimeout(resolve, 100))
  await device.server.restart()
  expect(await signingIn).toBe(false)
  expect(root.notificationsStore.firstError).toEqual({ message: 'flash.errors.no_connection' })
  expect([root.sessionsStore.oSessions.size, device.openDatabases.size, !!root.oAuthStore]).toEqual([0, 0, true])
  const anna = await device.signIn(root, 'anna')
  expect([...root.sessionsStore.oSessions.values()]).toEqual([anna])
})

it('who signs in after the back end was down for long is online at once', async () => {
  const { socketApi } = root
  vi.spyOn(Math, 'random').mockReturnValue(0.9)
  socketApi['failures'] = 10
  socketApi['connectedAt'] = Date.now()
  await device.server.control('POST drop-sockets', {})
  await vi.waitUntil(() => !socketApi.oIsConnected)
  expect((await device.signIn(root, 'anna')).oRegisteredToSocket).toBe(true)
})
