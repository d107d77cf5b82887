/*
 * Checks what `waiting-ends` leaves in the public settings after the server, or a proxy in its
 * place, has answered. The settings are real but kept in memory, while `fetch` gives prepared
 * answers in the order of the requests. `beforeEach` empties the saved ends, but the module's own
 * state outlives a test, so each test brings tokens of its own.
 */
import { LocalCryptoService } from 'src/core/bytes/local-crypto-service'
import { createMemorySettings } from 'src/storage/memory-settings'
import { PublicSQL } from 'src/storage/public-sql'
import { beforeEach, expect, it, vi } from 'vitest'
import type { SessionsStore } from '../sessions-store'
import { PublicSettingKey } from '../settings/public-settings'
import { endForSure } from './waiting-ends'

const fetch = vi.fn<typeof globalThis.fetch>()
const publicDb = new PublicSQL(createMemorySettings('ends'))
const store = { _root: { publicDb, settingsStore: { cPublicRestData: { locale: 'en' } } } } as unknown as SessionsStore
const USER = '1'.repeat(16)

beforeEach(async () => {
  await publicDb.Setting.createUpdate(PublicSettingKey.WaitingEnds, {})
  vi.stubGlobal('fetch', fetch)
  // Saved entries stay readable JSON, which the tests compare directly.
  vi.spyOn(LocalCryptoService, 'encrypt').mockImplementation(async text => text)
})

const answer = (status: number, body: object = {}) => Response.json(body, { status })
const EXPIRED = { errors: { message: 'expired', details: 'token_expired' } }
const readEnds = async () => Object.values(await publicDb.Setting.read.single(PublicSettingKey.WaitingEnds))

it('an old login ends at the server also where that can not renew it at once', async () => {
  // In turn: the logout meets an expired token, the renewal fails, its repetition brings `new`,
  // and the logout with that succeeds.
  const answers = [answer(401, EXPIRED), answer(503), answer(200, { data: { token: 'new' } }), answer(200)]
  fetch.mockImplementation(async () => answers.shift()!)
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await endForSure(store, USER, 'old')
  await vi.waitFor(async () => {
    // The pause between tries is 30 seconds, so it takes several rounds of five to get past it.
    await vi.advanceTimersByTimeAsync(5000)
    expect(answers).toEqual([])
  })
  vi.useRealTimers()
  expect(fetch.mock.lastCall?.[1]?.headers).toMatchObject({ 'Authentication-Token': 'new' })
})

it('a login of which only a proxy has heard is ended by a later start', async () => {
  const page = new Response('<h1>Blocked</h1>', { status: 403 })
  fetch.mockResolvedValueOnce(page).mockImplementation(async () => Response.json({}))
  await endForSure(store, USER, 'first')
  await vi.waitFor(() => expect(page.bodyUsed).toBe(true))
  await endForSure(store, USER, 'second')
  // The end of `second` was answered with 200 and is struck off; 403 is not in `OVER`, so `first`
  // stays.
  await vi.waitFor(async () => expect(await readEnds()).toEqual([JSON.stringify([USER, 'first'])]))
})

it('a login that was renewed to end it is ended by a later start with its new token', async () => {
  const page = new Response('<h1>Blocked</h1>', { status: 403 })
  for (const next of [answer(401, EXPIRED), answer(200, { data: { token: 'renewed' } }), page])
    fetch.mockResolvedValueOnce(next)
  await endForSure(store, USER, 'outdated')
  await vi.waitFor(() => expect(page.bodyUsed).toBe(true))
  // One entry, not two: the renewed token is saved under the same id and replaces the outdated
  // one.
  expect(await readEnds()).toEqual([JSON.stringify([USER, 'renewed'])])
})
