import { observable, runInAction } from 'mobx'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { startTestServer, type TestServer } from '../../../server/test-client'
import type { RootStore } from '../root-store'

let server: TestServer
let links: typeof import('./app-links') & typeof import('./url-com-parser-store')
const opened = vi.fn<(contact: { id: string }, invitee: boolean) => Promise<void>>()
const makeCall = vi.fn<(withVideo: boolean, inviter: string) => Promise<void>>()
const restData = { type: 'Public', locale: 'en' } as const

beforeAll(async () => {
  server = await startTestServer()
  vi.stubEnv('VITE_API', `${server.url}/api/`)
  vi.stubEnv('VITE_WEB_URL', 'https://quorl.example')
  vi.stubGlobal('location', { origin: server.url, hostname: 'localhost', href: 'https://quorl.example/' })
  links = { ...(await import('./app-links')), ...(await import('./url-com-parser-store')) }
})
afterAll(async () => {
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
  await server.stop()
})
beforeEach(() => {
  opened.mockReset().mockResolvedValue()
  makeCall.mockReset().mockResolvedValue()
})

const countRequests = async (pattern: RegExp) => {
  const requests: { path: string }[] = await server.control('GET requests')
  return requests.filter(({ path }) => pattern.test(path)).length
}
const createLink = async (params: object, host = 'quorl.example') =>
  `https://${host}/?params=${(await server.control('POST invitation', params)).token}`
const talk = () => ({ t: 'co', v: '0', a: '0', c: '1', i: server.idOf('anna') })

it('recognises its own links, and asks the back end only about links of the app, each once', async () => {
  const find = (url: string) => links.getFollowableUrl(url, restData)
  const link = await createLink(talk())
  const before = await countRequests(/get_invite_params/)
  const [found, again] = await Promise.all([find(link), find(link)])
  expect([found, again]).toEqual([`quorl-prod://${new URL(link).search}`, found])
  expect(await countRequests(/get_invite_params/)).toBe(before + 1)

  const others = [
    'https://quorl.example/?params=%20',
    'https://other.example/?params=x',
    'no address',
    'mailto:a@b.org',
  ]
  expect(await Promise.all(others.map(find))).toEqual(['', '', '', ''])
  expect(await countRequests(/get_invite_params/)).toBe(before + 1)
  expect(await find(await createLink({ t: 'au', a: 'register' }))).toMatch(/^quorl-prod:/)
  expect(await find(await createLink({ t: 'xx' }))).toBe('')
})

async function follow(params: object) {
  const session = observable({ oRegisteredToSocket: false })
  const active = {
    userId: server.idOf('ben'),
    get oRegisteredToSocket() {
      return session.oRegisteredToSocket
    },
    contactsStore: { getShortContact: async (id: string) => ({ id }) },
    selectionStore: { activateContactMode: opened },
    callManagerStore: { makeCall },
  }
  const root = {
    settingsStore: { cPublicRestData: restData },
    sessionsStore: { cActiveSession: active },
    oUrlParserManagerStore: { forget: vi.fn() },
  }
  const parser = new links.UrlComParserStore(root as unknown as RootStore, { ...params })
  await expect.poll(() => parser.oValues ?? parser.oValidateErrors[0]).toBeTruthy()
  const register = (value: boolean) => runInAction(() => (session.oRegisteredToSocket = value))
  return { parser, register }
}

it('leads to the inviter each time that the connection is back, but calls once', async () => {
  const written = await follow(talk())
  for (const times of [1, 2]) {
    written.register(true)
    await expect.poll(() => opened.mock.calls.length).toBe(times)
    written.register(false)
  }
  expect([opened.mock.calls[0], makeCall.mock.calls]).toEqual([[{ id: server.idOf('anna') }, true], []])
  written.parser.destroy()

  const called = await follow({ ...talk(), v: '1' })
  for (const isThere of [true, false, true]) called.register(isThere)
  await expect.poll(() => makeCall.mock.calls).toEqual([[true, server.idOf('anna')]])
  called.register(false)
  called.register(true)
  await expect.poll(() => makeCall.mock.calls.length).toBe(1)
  called.parser.destroy()
})

it.each([
  ['of oneself', () => ({ i: server.idOf('ben') }), 'forms.errors.receiver_id_is_me'],
  ['from an address', () => ({ i: '../../login' }), 'forms.errors.field_user_id_value_not_correct_user'],
])('an invitation %s leads nowhere', async (_, change, message) => {
  const { parser, register } = await follow({ ...talk(), ...change() })
  register(true)
  expect(parser.oValidateErrors.map(({ error }) => error.message)).toEqual([message])
  expect([opened.mock.calls, await countRequests(/api\/login/)]).toEqual([[], 0])
  parser.destroy()
})
