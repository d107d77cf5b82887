import { LocalCryptoService } from 'src/core/local-crypto-service'
import { createMemorySettings } from 'src/storage/memory-settings'
import { PublicSQL } from 'src/storage/public-sql'
import { expect, it, vi } from 'vitest'
import type { SessionsStore } from '../sessions-store'
import { endForSure } from './waiting-ends'

it('an old login ends at the server also where that can not renew it at once', async () => {
  const answer = (status: number, body: object = {}) => Response.json(body, { status })
  const answers = [
    answer(401, { errors: { message: 'expired', details: 'token_expired' } }),
    answer(503),
    answer(200, { data: { token: 'new' } }),
    answer(200),
  ]
  const fetch = vi.fn<typeof globalThis.fetch>(async () => answers.shift()!)
  vi.stubGlobal('fetch', fetch)
  vi.spyOn(LocalCryptoService, 'encrypt').mockResolvedValue('')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const _root = {
    publicDb: new PublicSQL(createMemorySettings('ends')),
    settingsStore: { cPublicRestData: { locale: 'en' } },
  }
  await endForSure({ _root } as unknown as SessionsStore, '1'.repeat(16), 'old')
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(5000)
    expect(answers).toEqual([])
  })
  expect(fetch.mock.lastCall?.[1]?.headers).toMatchObject({ 'Authentication-Token': 'new' })
})
