/*
 * Follows invitation links from the address to the opened chat or the placed call, with a real
 * test server answering what a token means. `follow` builds a session by hand, gives the link to a
 * parser and waits until it has been read; the tests then change the connection, the open chat or
 * the calls and watch what the parser does. Two things are checked again and again: that a link
 * acts once, however often the connection returns, and that nobody is called without the consent
 * that the link and the user have to give. `makeCall` is shared and is reset before each test.
 */
import { observable, reaction, runInAction } from 'mobx'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { startTestServer, type TestServer } from '../../../server/test-client'
import type { RootStore } from '../root-store'
import { StatusesStore } from '../statuses-store'

let server: TestServer
let links: typeof import('./app-links') & typeof import('./url-com-parser-store')
const makeCall = vi.fn<(withVideo: boolean, inviter: string) => Promise<void>>()
const restData = { type: 'Public', locale: 'en' } as const

// The modules are imported only after the environment is set: the scheme of the deep links, for
// one, is put together while its module loads. An import at the top would come too early.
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
  // The reset also removes the resolved value, so it has to be given again, or `makeCall` would no
  // longer return a promise.
  makeCall.mockReset().mockResolvedValue()
})

const countRequests = async (pattern: RegExp) => {
  const requests: { path: string }[] = await server.control('GET requests')
  return requests.filter(({ path }) => pattern.test(path)).length
}
const createLink = async (params: object, host = 'quorl.example') =>
  `https://${host}/?params=${(await server.control('POST invitation', params)).token}`
/**
 * A function, since the ids are known only once the server runs.
 */
const talk = () => ({ t: 'co', v: '0', a: '0', c: '1', i: server.idOf('anna') })

it('recognises its own links, and asks the back end only about links of the app, each once', async () => {
  const find = (url: string) => links.getFollowableUrl(url, restData)
  const link = await createLink(talk())
  const before = await countRequests(/get_invite_params/)
  // Both calls start before an answer is there. The second finds the promise of the first under
  // the same token, which is why the server sees one request.
  const [found, again] = await Promise.all([find(link), find(link)])
  expect([found, again]).toEqual([`quorl-prod://${new URL(link).search}`, found])
  expect(await countRequests(/get_invite_params/)).toBe(before + 1)

  // A blank token, a foreign host, no address at all, and an address without a token: each is
  // turned away before the server is asked.
  const others = [
    'https://quorl.example/?params=%20',
    'https://other.example/?params=x',
    'no address',
    'mailto:a@b.org',
  ]
  expect(await Promise.all(others.map(find))).toEqual(['', '', '', ''])
  expect(await countRequests(/get_invite_params/)).toBe(before + 1)
  expect(await find(await createLink({ t: 'au', a: 'register' }))).toMatch(/^quorl-prod:/)
  // This token is resolved, but its type is neither an invitation nor the registration.
  expect(await find(await createLink({ t: 'xx' }))).toBe('')
})

type Person = { id: string }

/** Somebody's session, with all that an invitation asks of it. */
function createSession(userId: string) {
  // Kept shallow, so that contacts and calls stay the plain objects that the tests put in.
  const state = observable(
    { oRegisteredToSocket: false, cActiveContact: null as Person | null, cCallsList: [] as object[] },
    undefined,
    { deep: false },
  )
  const opened = vi.fn(async (contact: Person, _invitee: boolean) =>
    runInAction(() => (state.cActiveContact = contact)),
  )
  const comStatusesStore = new StatusesStore('Test', vi.fn(), vi.fn())
  const session = {
    userId,
    comStatusesStore,
    isGuest: userId.length === 20,
    // A getter reads the observable anew each time, so whoever watches the session notices a
    // change; a copied value would stay false.
    get oRegisteredToSocket() {
      return state.oRegisteredToSocket
    },
    contactsStore: { getShortContact: async (id: string) => ({ id }) },
    selectionStore: {
      activateContactMode: opened,
      oSelfMode: false,
      get cActiveContact() {
        return state.cActiveContact
      },
      get cParticipantsCount() {
        return Number(Boolean(state.cActiveContact))
      },
    },
    editorStore: { cIsEmpty: true },
    callManagerStore: {
      makeCall,
      oPreparingCall: null as { out: boolean } | null,
      cancelPreparedCall: vi.fn(),
      get cCallsList() {
        return state.cCallsList
      },
    },
  }
  const change = (changes: Partial<typeof state>) => runInAction(() => Object.assign(state, changes))
  const register = (oRegisteredToSocket: boolean) => change({ oRegisteredToSocket })
  return { session, opened, change, register }
}

const getBen = () => server.idOf('ben')
/**
 * Twenty digits make `isGuest` true in `createSession`.
 */
const GUEST = '3'.repeat(20)

/** `isNew`: who signs in once the link is open. */
async function follow(params: object, userId = getBen(), isNew = false) {
  const person = createSession(userId)
  // With `isNew` nobody is signed in while the link is read; the session appears only afterwards.
  const sessions = observable({ cActiveSession: isNew ? null : person.session }, undefined, { deep: false })
  const root = {
    settingsStore: { cPublicRestData: restData },
    sessionsStore: sessions,
    oUrlParserManagerStore: { forget: vi.fn() },
  }
  const parser = new links.UrlComParserStore(root as unknown as RootStore, { ...params })
  // Waits for either outcome, the values or a first error, so that tests of faulty links get past
  // this too.
  await expect.poll(() => parser.oValues ?? parser.oValidateErrors[0]).toBeTruthy()
  runInAction(() => (sessions.cActiveSession = person.session))
  return { parser, ...person }
}

it('leads to the inviter and calls once, however often the connection breaks', async () => {
  const written = await follow(talk())
  for (const isThere of [true, false, true, false, true]) {
    written.register(isThere)
    await expect.poll(() => written.opened.mock.calls.length).toBe(1)
  }
  expect(written.opened.mock.calls[0]).toEqual([{ id: server.idOf('anna') }, true])
  // Both `v` and `a` are '0' in this link, so there is neither a call nor a question about one.
  expect([written.parser.oAskedCall, makeCall.mock.calls]).toEqual([null, []])
  written.parser.destroy()

  // A guest who signs in for this link is called through at once, without a question. The first
  // argument of the call is true because `v` asks for video.
  const called = await follow({ ...talk(), v: '1' }, GUEST, true)
  for (const isThere of [true, false, true]) called.register(isThere)
  await expect.poll(() => makeCall.mock.calls).toEqual([[true, server.idOf('anna')]])
  called.register(false)
  called.register(true)
  await expect.poll(() => makeCall.mock.calls.length).toBe(1)
  called.parser.destroy()
})

it.each([
  ['and agrees', true, {}],
  ['and refuses', false, {}],
  ['after refusing a call', true, { a: '1' }],
])('whoever writes to somebody else is asked before another chat opens, once, %s', async (_, isWanted, params) => {
  const { parser, change, register, opened } = await follow({ ...talk(), ...params })
  change({ cActiveContact: { id: server.idOf('clara') } })
  register(true)
  if ('a' in params) {
    // The question about the call comes first. Only its refusal leads on to the question about the
    // chat, which the rest of the test is about.
    await vi.waitUntil(() => parser.oAskedCall)
    await parser.answerCall(false)
  }
  await expect.poll(() => parser.oAskedChat?.contact.id).toBe(server.idOf('anna'))
  expect(opened).not.toHaveBeenCalled()
  await parser.answerChat(isWanted)
  register(false)
  register(true)
  // Gives reactions and promises that are still pending a turn; without it a second opening after
  // the reconnection could go unnoticed.
  await new Promise(resolve => setTimeout(resolve))
  expect([parser.oAskedChat, opened.mock.calls.length]).toEqual([null, Number(isWanted)])
  parser.destroy()
})

async function beAsked(userId?: string, isNew?: boolean) {
  const person = await follow({ ...talk(), a: '1' }, userId, isNew)
  person.register(true)
  await expect.poll(() => person.parser.oAskedCall?.contact.id).toBe(server.idOf('anna'))
  // The question has to stand before any call is placed.
  expect(makeCall).not.toHaveBeenCalled()
  return person
}

// Three people who have to be asked, unlike a guest who is new with this link. The last one has a
// guest's id too, but was signed in before the link was read.
it.each<[string, () => string, isNew: boolean]>([
  ['with an account', getBen, false],
  ['who signs in with an account on the way', getBen, true],
  ['who was a guest here before', () => GUEST, false],
])('somebody %s is asked, and calls whom the question names', async (_, userId, isNew) => {
  const { parser, change, session } = await beAsked(userId(), isNew)
  // The user moves to another chat while the question is open. The call still has to go to the
  // person named in it, and her chat becomes the active one.
  change({ cActiveContact: { id: server.idOf('clara') } })
  // Two answers at once, like a double press, may place only one call.
  await Promise.all([parser.answerCall(true), parser.answerCall(true)])
  expect(makeCall.mock.calls).toEqual([[false, server.idOf('anna')]])
  expect(session.selectionStore.cActiveContact).toEqual({ id: server.idOf('anna') })
  parser.destroy()
})

type Asked = Awaited<ReturnType<typeof beAsked>>

it.each<[string, (asked: Asked) => unknown]>([
  ['the user says no', ({ parser }) => parser.answerCall(false)],
  ['the inviter calls', ({ change }) => change({ cCallsList: [{ oParticipants: [{ userId: server.idOf('anna') }] }] })],
])('nobody is asked again once %s', async (_, settle) => {
  const asked = await beAsked()
  // A call with somebody else leaves the question open; only one with the inviter settles it.
  asked.change({ cCallsList: [{ oParticipants: [{ userId: server.idOf('clara') }] }] })
  expect(asked.parser.oAskedCall).not.toBeNull()
  await settle(asked)
  // Neither the end of that call nor a new connection may bring the question back, and a late yes
  // finds nothing to agree to.
  asked.change({ cCallsList: [] })
  asked.register(false)
  asked.register(true)
  await asked.parser.answerCall(true)
  expect([asked.parser.oAskedCall, makeCall.mock.calls]).toEqual([null, []])
  asked.parser.destroy()
})

it('who wants to be asked first is called again once they agree, whatever the connection does meanwhile', async () => {
  const called = await follow({ ...talk(), a: '1' }, GUEST, true)
  const anna = server.idOf('anna')
  const answer = (isAllowed: boolean) => called.session.comStatusesStore.updateStatus(anna, isAllowed)
  called.register(true)
  await expect.poll(() => makeCall.mock.calls.length).toBe(1)
  answer(false)
  called.register(false)
  // A lost connection empties the statuses. Neither that nor a repeated no may count as consent,
  // so the number of calls stays at one until the true below.
  called.session.comStatusesStore.resetAllStatuses()
  called.register(true)
  answer(false)
  expect(makeCall.mock.calls.length).toBe(1)
  answer(true)
  await expect.poll(() => makeCall.mock.calls).toEqual(Array(2).fill([false, anna]))
  called.register(false)
  called.session.comStatusesStore.resetAllStatuses()
  called.register(true)
  // The second call has used up the wish to call: the same consent, heard again after a
  // reconnection, must not ring a third time.
  answer(true)
  expect([called.parser.oAskedCall, makeCall.mock.calls.length]).toEqual([null, 2])
  called.parser.destroy()
})

it('a link that ends while its call is being placed rings nobody', async () => {
  const { parser, change } = await beAsked()
  change({ cActiveContact: null })
  // Not awaited yet, so that the parser is destroyed while the answer is still being carried out.
  const answer = parser.answerCall(true)
  parser.destroy() // another link has come, or the session has ended
  await answer
  expect(makeCall).not.toHaveBeenCalled()
})

it.each([true, false])('a call that waits for its devices goes to nobody else (an own call: %s)', async out => {
  const { session, register, opened, parser } = await follow(talk())
  session.callManagerStore.oPreparingCall = { out }
  register(true)
  await expect.poll(() => opened.mock.calls.length).toBe(1)
  // Only a call that the user was about to make is cancelled, once; one that comes in is left
  // alone. `Number(out)` turns this into 1 or 0.
  expect(session.callManagerStore.cancelPreparedCall).toHaveBeenCalledTimes(Number(out))
  parser.destroy()
})

it.each([
  ['of oneself', () => ({ i: getBen() }), 'forms.errors.receiver_id_is_me'],
  ['from an address', () => ({ i: '../../login' }), 'forms.errors.field_user_id_value_not_correct_user'],
])('an invitation %s leads nowhere', async (_, change, message) => {
  const { parser, register, opened } = await follow({ ...talk(), ...change() })
  register(true)
  expect(parser.oValidateErrors.map(({ error }) => error.message)).toEqual([message])
  // The second id looks like a path. Counting the requests to the login shows that it was never
  // resolved into one.
  expect([opened.mock.calls, await countRequests(/api\/login/)]).toEqual([[], 0])
  parser.destroy()
})

it('a link is followed once, though the phone hands it over while it is being read', async () => {
  const { UrlParserManagerStore } = await import('./url-parser-manager-store')
  const { runOn } = await import('../settings/test-settings')
  const root = {
    settingsStore: { cPublicRestData: restData },
    sessionsStore: { cActiveSession: null },
    oUrlParserManagerStore: { forget: () => undefined },
  } as unknown as RootStore
  // Set before the manager is made, and put back to 'browser' at the end for the tests that
  // follow.
  runOn('phone')
  vi.stubGlobal('document', new EventTarget())
  const manager = new UrlParserManagerStore(root, await createLink(talk()))
  const made: unknown[] = []
  // Records each parser that the manager puts in place, so one that was quickly replaced would be
  // counted as well.
  const stop = reaction(
    () => manager.oUrlComParserStore,
    parser => void made.push(parser),
  )
  await Promise.all([manager.initialize(), manager.initialize()])
  expect(made).toHaveLength(1)
  stop()
  manager.destroy()
  runOn('browser')
})

// Three ways of getting no proper answer: no response, an error status, and a page with status 200
// that isn't the expected data. None may be remembered as the meaning of the token.
it.each([
  ['without a connection', () => Promise.reject(new TypeError('Failed to fetch'))],
  ['while the back end was being restarted', async () => new Response('<h1>Bad Gateway</h1>', { status: 502 })],
  ['before a hotel’s sign-in', async () => new Response('<h1>Welcome</h1>')],
])('a link that could not be read %s is read with the next press', async (_, answer) => {
  // Made before `fetch` is replaced, so that only the reading of the link meets the failure.
  const link = await createLink(talk())
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(answer)
  expect(await links.getFollowableUrl(link, restData)).toBe('')
  fetched.mockRestore()
  // The same token is asked about again, because a retryable failure removes it from the
  // remembered answers.
  expect(await links.getFollowableUrl(link, restData)).toMatch(/^quorl-prod:/)
})
