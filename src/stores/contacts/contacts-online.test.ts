/*
 * Runs contacts and blocks end to end: a test device signs accounts in against a test server, and
 * the expectations are on what the stores then show. Whatever travels over the socket arrives
 * later than the call that caused it, so most results are waited for and not read at once. Each
 * test gets a new device and root, and the answers prepared on the server are dropped after it.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { CommonSocketMessage } from 'src/api/socket-messages'
import { BaseStore } from 'src/core/base/base-store'
import type { RootStore } from '../root-store'
import { startBeforeEach, type TestDevice } from '../test-device'

let device: TestDevice
let root: RootStore
startBeforeEach('browser', (...started) => ([device, root] = started))
afterEach(() => device.server.control('DELETE answers'))

it('an account that is deleted while it is shown keeps its name and is marked', async () => {
  const { contactsStore, contactBooksManagerStore: books } = await device.signIn(root, 'anna')
  const [dora, clinic] = ['dora.winter', 'clinic'].map(device.server.idOf)
  await vi.waitUntil(() => books.cActiveContactBook)
  const business = books.cActiveContactBook!
  await business.createMember(dora)
  const shown = () => business.oMembers.get(dora)
  expect(shown()).toMatchObject({ firstName: 'Dora', deleted: false, parentCompany: { id: clinic } })
  expect(await contactsStore.isRemoteContactExist(dora)).toBe(true)

  await device.server.control('POST delete-account', { account: 'dora.winter' })
  expect(await contactsStore.isRemoteContactExist(dora)).toBe(false)
  expect(await contactsStore.getRemoteDeletedContactsIds([dora, clinic])).toEqual([dora])
  await contactsStore.getRemoteContact(dora)
  await vi.waitFor(() => expect(shown()).toMatchObject({ firstName: 'Dora', name: 'Winter', deleted: true }))

  // A server that fails says nothing about the account: the result is null, neither true nor
  // false, so an outage can't pass for a deletion.
  await device.answer(`registered_accounts/${clinic}/user_exists`, 503)
  expect(await contactsStore.isRemoteContactExist(clinic)).toBeNull()
})

it('a block counts once the server has it, and is back after the next sign-in', async () => {
  const { contactsStore } = await device.signIn(root, 'ben')
  const clara = device.server.idOf('clara')
  await contactsStore.toggleContactBlockStatus(clara)
  // The toggle only notes the wish and sends it. `oBlocks` follows when the server's message comes
  // back, hence the wait on the next line.
  expect(contactsStore.oBlocks.has(clara)).toBe(false)
  await vi.waitFor(() => expect([...contactsStore.oBlocks]).toEqual([clara]))

  const again = await device.signIn(await device.start(), 'ben')
  await vi.waitFor(() => expect([...again.contactsStore.oBlocks]).toEqual([clara]))
  // A toggle takes its direction from the stored list. The wait above makes sure that clara is in
  // it, so this one asks for her to be let in.
  await again.contactsStore.toggleContactBlockStatus(clara)
  await vi.waitFor(() => expect(again.contactsStore.oBlocks.size).toBe(0))
})

it('whoever was let in again elsewhere is so here, also where the server says it while the app still starts', async () => {
  const { contactsStore, userId } = await device.signIn(root, 'clara')
  const ben = device.server.idOf('ben')
  await contactsStore.toggleContactBlockStatus(ben)
  await vi.waitUntil(() => contactsStore.oBlocks.has(ben))

  root = await device.start()
  const { getDevices } = RestApi
  // Holds the sign-in at this request until the empty list has been delivered. The handler has to
  // read the stored blocks before it compares: against a list still empty in memory, ben would not
  // count as removed, his record would stay, and a later `initBlocks` would bring him back.
  vi.spyOn(RestApi, 'getDevices').mockImplementationOnce(async restData => {
    const heard = new Promise<void>(resolve => {
      root.socketApi.subscribe([{ type: CommonSocketMessage.BlocksIn, callback: () => resolve() }], userId)
    })
    const payload = { channel: userId, version: 99, blocks: [] }
    await device.server.control('POST emit', { type: CommonSocketMessage.BlocksIn, payload })
    await heard
    return getDevices(restData)
  })
  const again = await device.signIn(root, 'clara')
  await again.contactsStore.initBlocks() // behind the one of the start
  expect([...again.contactsStore.oBlocks]).toEqual([])
})

it('who is blocked without a connection is so once it is back, and until then the user knows', async () => {
  const ben = await device.signIn(root, 'ben')
  const clara = device.server.idOf('clara')
  await vi.waitUntil(() => ben.oRegisteredToSocket)
  root.socketApi.disconnect()
  await vi.waitUntil(() => !ben.oRegisteredToSocket)
  const tell = vi.spyOn(BaseStore, 'emitError')
  await ben.contactsStore.toggleContactBlockStatus(clara)
  expect(tell).toHaveBeenCalledWith({ message: 'flash.errors.no_connection' })
  root.socketApi.connect()
  await vi.waitFor(() => expect([...ben.contactsStore.oBlocks]).toEqual([clara]))
  // Needs no wait of its own: the wish is dropped in the same synchronous stretch in which the new
  // list is set.
  expect(ben.userSettingsStore.oWantedBlocks).toEqual({})
})

it('whoever is told that nobody was unblocked, and leaves it at that, lets nobody in later', async () => {
  const anna = await device.signIn(root, 'anna')
  const { contactsStore } = anna
  const [ben, clara] = ['ben', 'clara'].map(device.server.idOf)
  await contactsStore.toggleContactBlockStatus(clara)
  await vi.waitFor(() => expect([...contactsStore.oBlocks]).toEqual([clara]))
  root.socketApi.disconnect()
  await vi.waitUntil(() => !anna.oRegisteredToSocket)
  // Clara is blocked already, so her toggle wishes for false, while ben's wishes for true. Only
  // wishes for true are repeated after the reconnection.
  for (const id of [clara, ben]) await contactsStore.toggleContactBlockStatus(id)
  root.socketApi.connect()
  await vi.waitUntil(() => contactsStore.oBlocks.has(ben))
  expect([...contactsStore.oBlocks]).toEqual([clara, ben])
})

it('guests are known by their names', async () => {
  const guest = await device.signInGuest(root, 'Max')
  const { contactsStore } = await device.signIn(root, 'anna')
  expect(await contactsStore.getShortContact(guest.userId)).toMatchObject({ name: 'Max', accountType: 'guest_account' })
})
