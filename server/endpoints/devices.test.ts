/*
 * Plays devices, sessions and socket events through against one test server that all tests share.
 * A test signs devices in through connect, calls endpoints with their tokens and waits for the
 * events these cause. Such a wait is set up before the call that triggers it, because once hears
 * only what comes later. Devices, settings and blocks stay on the server from one test to the
 * next, so a new test must reckon with what earlier ones did to the same account.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { io, type Socket } from 'socket.io-client'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { describeDevice, startTestServer, type TestServer } from '../test-client'

const MINUTE = 60_000

let server: TestServer
/**
 * Collected by connect, so that sockets are closed even when a test fails halfway.
 */
const sockets: Socket[] = []
beforeAll(async () => {
  server = await startTestServer()
})
afterAll(async () => {
  // The sockets go first, so that none opened here is still connected when the server stops.
  for (const socket of sockets) socket.disconnect()
  await server.stop()
})

/** A device that is signed in and registered on the signalling server. */
async function connect(username: string, changes: object = {}) {
  // The changes are laid over a described device; a test that needs the same device again passes
  // the complete description.
  const device = describeDevice(changes)
  const { data } = (await server.logIn(username, { device })).body
  const { token, id } = data
  const instanceId = randomUUID()
  const body = { id, device_id: device.device_id, instance_id: instanceId, auto_logged_in: true }
  const pushTokens = { token: null, old_token: null, voip_token: null, old_voip_token: null }
  // Later changes win over the sound body, which lets a test falsify a single member.
  const confirm = (changes: object = {}) =>
    server.call('POST registered_accounts/confirm_token', { token, body: { ...body, ...pushTokens, ...changes } })

  // No socket has announced this instanceId yet, so the token can't be confirmed. The same call
  // succeeds below, once the socket is connected.
  expect((await confirm()).status).toBe(425)
  const auth = { instanceId, deviceId: device.device_id, platform: 'Web' }
  // Without reconnection, a socket the server drops stays down and can't register again in the
  // middle of a test.
  const socket = io(server.url, { auth, reconnection: false })
  sockets.push(socket)
  const heard: [type: string, payload: any][] = []
  // Listening starts before the connection stands, so heard also holds the events that arrive
  // during registration.
  socket.onAny((...message) => heard.push(message as [string, any]))
  await once(socket as any, 'connect')
  // The event may arrive before the answer to the call, so waiting for it starts first.
  const registered = once(socket as any, 'c:rsi')
  expect((await confirm()).status).toBe(200)
  await registered
  return { token: token as string, deviceId: device.device_id, confirm, socket, heard }
}
const listDevices = async (token: string) => (await server.call('GET devices', { token })).body.data

it('a confirmed token registers the session, but only for its own account and device', async () => {
  const { confirm, heard } = await connect('anna')
  expect(heard.find(([type]) => type === 'c:rsi')?.[1].channel).toBe(server.idOf('anna'))
  // A foreign account or device is refused with 403, while an instance without a socket gets 425,
  // just like the first attempt in connect.
  expect((await confirm({ id: server.idOf('ben') })).status).toBe(403)
  expect((await confirm({ device_id: randomUUID() })).status).toBe(403)
  expect((await confirm({ instance_id: randomUUID() })).status).toBe(425)
})

it('a favourite is chosen with a code, and every session hears of each change', async () => {
  // Only a device whose browserName is null can become the favourite, so both are described that
  // way.
  const first = await connect('ben', { browserName: null, name: 'Phone' })
  const second = await connect('ben', { browserName: null, name: 'Desk' })
  const { token } = first
  const getTypes = async () => (await listDevices(token)).map((device: any) => device.device_type)
  expect(await getTypes()).toEqual([3, null])

  await server.call('POST devices/request_favorite', { token })
  const code = await server.newestCode()
  const body = { from_device_id: first.deviceId, device_id: second.deviceId, code }
  // The code was requested for a favourite, so blocking must not accept it. The failed attempt
  // doesn't use it up either: the same code works two steps later.
  expect((await server.call('PUT devices/confirm_block', { token, body })).status).toBe(422)
  const heard = once(first.socket as any, 'c:dui')
  expect((await server.call('PUT devices/confirm_favorite', { token, body })).status).toBe(200)
  await heard
  // Choosing the second device took the type away from the first: there is one favourite at a
  // time.
  expect(await getTypes()).toEqual([null, 2])
  // The device would still qualify, so the refusal comes from the code, which is already spent.
  expect((await server.call('PUT devices/confirm_favorite', { token, body })).status).toBe(422)
  // A device that exists, but in another account's list. Looking it up under the caller's account
  // finds nothing, hence 422 and no renaming.
  const foreign = { ...body, device_id: (await listDevices(await server.getToken('clara')))[0].device_id }
  expect(
    (await server.call('PUT devices/rename_device', { token, body: { device_id: foreign.device_id, name: 'Mine' } }))
      .status,
  ).toBe(422)
})

it('a blocked device is signed out and stays out until it is unblocked', async () => {
  // The blocking is done from a second device, because the token of the blocked one stops working.
  const own = await connect('clara', { browserName: null })
  // With browserName null the blocked device stays in the list; a browser would be removed and
  // leave nothing to unblock. Kept in a variable, as the log-ins below must come from the same
  // device.
  const device = describeDevice({ browserName: null })
  const lost = await connect('clara', device)
  const { token } = own
  await server.call('POST devices/request_block', { token })
  const ids = { from_device_id: own.deviceId, device_id: lost.deviceId }
  const loggedOut = once(lost.socket as any, 'c:li')
  const block = { token, body: { ...ids, code: await server.newestCode() } }
  expect((await server.call('PUT devices/confirm_block', block)).status).toBe(200)
  expect((await loggedOut)[0].userId).toBe(server.idOf('clara'))
  // The token issued before the block is dead as well, not just the socket.
  expect((await server.call('GET devices', { token: lost.token })).status).toBe(401)
  expect((await server.logIn('clara', { device })).status).toBe(422)
  await server.call('PUT devices/unblock', { token, body: ids })
  expect((await server.logIn('clara', { device })).status).toBe(200)
})

it('a message to somebody who wants to be asked becomes a request', async () => {
  const asked = await connect('dora.winter')
  const body = { account: { communication_with_consent: true } }
  await server.call('PUT registered_accounts/update_field', { token: asked.token, body })
  // Set up before the message is sent, or the event could pass unheard.
  const request = once(asked.socket as any, 'c:rci')
  const token = await server.getToken('anna')
  await server.call('POST v2/events/new_qmail', { token, body: { receivers: [server.idOf('dora.winter')] } })
  expect((await request)[0].fromUserId).toBe(server.idOf('anna'))
})

it('who follows a link to a talk needn’t ask whoever handed it out', async () => {
  const owner = await connect('ben')
  const body = { account: { communication_with_consent: true } }
  await server.call('PUT registered_accounts/update_field', { token: owner.token, body })
  const follower = await connect('anna')
  const [anna, ben] = ['anna', 'ben'].map(server.idOf)
  // Each call waits for one more event, so it is made before the step that should cause it.
  const hear = async () => (await once(follower.socket as any, 'c:csi'))[0]
  const first = hear()
  follower.socket.emit('c:scso', { channel: anna, userId: ben })
  // The owner wants to be asked, so the answer is false until the link has been followed.
  expect(await first).toMatchObject({ userId: ben, status: false })

  const link = { t: 'co', v: '1', a: '1', c: '0' }
  const created = await server.call('POST invites/create_invite_params', { token: owner.token, body: link })
  // Reading the link's parameters is all the follower does; the changed status arrives without
  // asking again.
  const next = hear()
  const { params } = created.body.data
  await server.call('POST invites/get_invite_params', { token: follower.token, body: { params } })
  expect(await next).toMatchObject({ userId: ben, status: true })
})

it('who is blocked rings no phone, and is answered as before', async () => {
  const [blocked, owner] = [await connect('anna'), await connect('ben')]
  const [anna, ben, clara] = ['anna', 'ben', 'clara'].map(server.idOf)
  const external = [ben, clara].map(receiverUserId => ({ receiverUserId, count: 1 }))
  // Returns all pushes the server has recorded so far, not just those of this ring.
  const ring = async () => {
    const body = { receivers: { external, internal: [] } }
    expect((await server.call('POST v2/events/send_qmail_push', { token: blocked.token, body })).status).toBe(200)
    return (await server.control('GET pushes')).map((push: any) => push.userId)
  }
  expect(await ring()).toEqual([ben, clara])
  const confirmed = once(owner.socket as any, 'c:ubi')
  owner.socket.emit('c:ub', { channel: ben, userId: anna, status: true })
  await confirmed
  // The list grew from [ben, clara] to [clara, ben, clara]: the second ring added clara alone. The
  // status checked in ring is still 200, so the caller can't tell the difference.
  expect(await ring()).toEqual([clara, ben, clara])
})

it('a browser that went away leaves the list, one that is there stays', async () => {
  const present = await connect('new.terms')
  // This sign-in doesn't go through connect, so its device has no socket and is the one to
  // disappear.
  await server.getToken('new.terms')
  expect(await listDevices(present.token)).toHaveLength(2)
  server.wait(3 * MINUTE)
  server.sweep()
  expect((await listDevices(present.token)).map((device: any) => device.device_id)).toEqual([present.deviceId])
})
