/*
 * Drives IframeQidoComStore with faked tabs, contacts and viewer but a real SelectionStore, so
 * that the tests see both what the pages are told and who ends up addressed. Messages go in
 * through say and come out in the heard list of each tab, while choices of persons call
 * selectContacts directly. Contacts are found through lookUp, which a test replaces to give
 * somebody a name or to hold the answer back. Holding it back lets a test change the session or
 * the choice while a lookup is still under way.
 */
import { runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { BaseStore } from 'src/core/base/base-store'
import { Language } from 'src/core/language/languages'
import { LocalCryptoService } from 'src/core/bytes/local-crypto-service'
import { appendCheckDigit } from 'src/core/accounts/user-id'
import type { ShortContact } from 'src/storage/records'
import { IframeNavigatorStore } from '../web-apps/iframe-navigator-store'
import { SYSTEM_WEB_APPS } from '../web-apps/system-web-apps'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { SelectionStore } from '../selection/selection-store'
import { createTestRoot, createTestSession } from '../settings/test-settings'
import { IframeQidoComStore } from './iframe-qido-com-store'

/**
 * Fifteen equal digits and a check digit make numbers that pass validateUserId. Of the four, only
 * NOBODY is reported as having no known account.
 */
const [OWN, ANNA, BEN, NOBODY] = ['1', '2', '3', '4'].map(digit => appendCheckDigit(digit.repeat(15)))
const origin = location.origin

type Sent = { type: string; payload?: object }

/** A tab whose page keeps what it is told. */
function openTab(bookmark = SYSTEM_WEB_APPS[0]) {
  const tab = new IframeNavigatorStore(bookmark)
  const heard: Sent[] = []
  const page = { postMessage: (message: Sent) => heard.push(message) }
  // The frame is not attached to a document and has no window of its own. An own property hides
  // the read-only one, and the store compares exactly this object with the source of a message.
  Object.defineProperty(tab.element, 'contentWindow', { value: page })
  return { tab, heard, page: page as unknown as Window }
}

let tabs: ReturnType<typeof openTab>[]
let session: SessionStore
let activate: (session: SessionStore) => void
let root: RootStore
let store: IframeQidoComStore
let lookUp: (id: string) => Promise<Partial<ShortContact> | undefined | void>
/**
 * Calls the handler directly instead of posting a real message, because source and origin must be
 * freely chosen. By default the origin is the one the search tabs have here.
 */
const say = (source: object, type: string, payload?: object, from = origin) =>
  store.handleIframeMessage({ source, origin: from, data: { type, payload } } as MessageEvent)

beforeEach(() => {
  ;({ root, activate } = createTestRoot())
  // Two tabs of the search and one of another web app, to tell apart what goes to each search, to
  // one of them, or to neither.
  tabs = [openTab(), openTab(), openTab({ id: 'x', name: 'Roster', url: 'https://roster.example/' })]
  lookUp = async () => undefined
  const getShortContact = async (id: string) => {
    // The profile is spread last in the contact, so a test can add names through lookUp. Without
    // any, the contact has just its number and account type.
    const profile = await lookUp(id)
    const accountType = id === NOBODY ? AccountType.Unknown : AccountType.Private
    return { id, updatedAt: 0, accountType, ...profile } as ShortContact
  }
  session = Object.assign(createTestSession(root), {
    userId: OWN,
    destroyed: false,
    navigatorsStore: { oTabs: tabs.map(({ tab }) => tab) },
    contactsStore: { getShortContact, saveListedContact: async () => {}, saveContact: async () => {} },
    panelsStore: { showPanel: vi.fn<() => void>() },
    viewerStore: { view: vi.fn<() => Promise<boolean>>(async () => true) },
    dashboardSearch: { enableMultiselection: () => {}, disableMultiselection: () => {} },
  }) as unknown as SessionStore
  // SelectionStore takes the session itself, so it can be added only once the session object
  // exists.
  Object.assign(session, { selectionStore: new SelectionStore(root, session) })
  activate(session)
  // Created after the session was activated. Its reactions run on changes only, so no tab has
  // heard anything when a test begins.
  store = new IframeQidoComStore(root)
})
afterEach(() => {
  store.destroy()
  vi.restoreAllMocks()
})

const heardBy = (index: number) => tabs[index].heard.map(({ type, payload }) => [type, payload])
const chosen = () => [...session.selectionStore.oParticipants.keys()]

it('each search is told who works here, in which language and colours, and of later changes', () => {
  say(tabs[0].page, 'Init')
  const first = [
    ['UpdateEnvironment', { isWeb: expect.any(Boolean) }],
    ['UpdateUserId', { userId: OWN }],
    ['UpdateLanguage', { language: 'en' }],
    ['UpdateTheme', { darkMode: false, color: { hue: expect.any(Number), saturation: expect.any(Number) } }],
  ]
  // One search introduces itself, but the answer goes to both search tabs. The other web app hears
  // nothing.
  expect([heardBy(0), heardBy(1), heardBy(2)]).toEqual([first, first, []])

  const settings = session.userSettingsStore
  // A new theme object with equal values is no change, because the store compares the content. The
  // list therefore stays at the four first messages.
  settings.setColorTheme({ ...settings.oColorTheme, color: { ...settings.oColorTheme.color } })
  expect(heardBy(0)).toHaveLength(4)
  settings.setDarkTheme(true)
  runInAction(() => settings.setInterfaceLanguage(Language.De))
  expect(heardBy(1).slice(4)).toEqual([
    ['UpdateTheme', expect.objectContaining({ darkMode: true })],
    ['UpdateLanguage', { language: 'de' }],
  ])
})

it('a search that nobody answered, because somebody else was in front, is told when its user is back', async () => {
  await store.selectContacts({ userIds: [NOBODY], ctrlKey: false })
  // The other session needs no more than this: no tabs, and a selectionStore from which the
  // reaction can read oLastReplacement as undefined.
  const other = Object.assign(createTestSession(root), { navigatorsStore: { oTabs: [] }, selectionStore: {} })
  activate(other as unknown as SessionStore)
  // The question about NOBODY was open in the first session and is dropped as soon as the other
  // one comes to the front.
  expect(store.cHasPendingUnknownContacts).toBe(false)
  // Tabs are looked for in the active session only, so this Init comes from an unknown window and
  // gets no answer. The answer follows when the session changes back.
  say(tabs[0].page, 'Init')
  expect(heardBy(0)).toEqual([])
  activate(session)
  expect(heardBy(0)).toContainEqual(['UpdateUserId', { userId: OWN }])
})

it('nobody else is heard: another tab, another window, or the search led to another site', () => {
  const decrypt = vi.spyOn(LocalCryptoService, 'decrypt').mockResolvedValue('secret')
  const credentials = { requestId: '1', username: 'a', password: 'b' }
  say(tabs[2].page, 'DecryptCredentialsOut', credentials)
  say(window, 'DecryptCredentialsOut', credentials)
  say(tabs[0].page, 'DecryptCredentialsOut', credentials, 'https://evil.example')
  // Every object inherits toString, so a plain lookup in the table of handlers would find a
  // function here. Only the table's own entries count.
  say(tabs[0].page, 'toString', credentials)
  // A message without data must be ignored as well, not fail while its type is read.
  store.handleIframeMessage({ source: tabs[0].page, origin, data: null } as MessageEvent)
  expect([decrypt.mock.calls, tabs.flatMap(({ heard }) => heard)]).toEqual([[], []])
})

it('logins are answered by the number of their request, in whatever order they are ready', async () => {
  const waiting = new Map<string, (text: string) => void>()
  // Each encryption stays open under its own text until the test resolves it, so the test decides
  // which one is ready first.
  vi.spyOn(LocalCryptoService, 'encrypt').mockImplementation(text => new Promise(resolve => waiting.set(text, resolve)))
  say(tabs[0].page, 'EncryptCredentialsOut', { requestId: '1', username: 'u1', password: 'p1' })
  say(tabs[0].page, 'EncryptCredentialsOut', { requestId: '2', username: 'u2', password: 'p2' })
  // Both parts of request 2 are ready first, so it is answered before request 1. Within request 2
  // the password comes before the name, yet each lands in its own field.
  for (const text of ['p2', 'u2', 'u1', 'p1']) waiting.get(text)!(`<${text}>`)
  await vi.waitFor(() =>
    expect(heardBy(0)).toEqual([
      ['EncryptCredentialsIn', { requestId: '2', username: '<u2>', password: '<p2>' }],
      ['EncryptCredentialsIn', { requestId: '1', username: '<u1>', password: '<p1>' }],
    ]),
  )
  // The answer goes to the window that asked, not to all search tabs as the settings do.
  expect(heardBy(1)).toEqual([])
})

it('a study that can’t be shown says so', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const emitError = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  // The failure passes from the viewer through openStudy to the catch in handleIframeMessage,
  // which turns it into a message for the user.
  vi.mocked(session.viewerStore.view).mockRejectedValue(new Error('flash.errors.no_connection'))
  say(tabs[0].page, 'OpenStudy', { data: {} })
  await vi.waitFor(() => expect(emitError).toHaveBeenCalledWith({ message: 'flash.errors.no_connection' }))
})

it('a login that cannot be read is answered at once', async () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(LocalCryptoService, 'decrypt').mockRejectedValue(new Error('another key'))
  say(tabs[0].page, 'DecryptCredentialsOut', { requestId: '1', username: 'a', password: 'b' })
  // The page is waiting for this requestId, so a failure has to be answered too, with isFailed in
  // place of a name and password.
  await vi.waitFor(() => expect(heardBy(0)).toEqual([['DecryptCredentialsIn', { requestId: '1', isFailed: true }]]))
})

// The columns are the title, the numbers pressed, whether Ctrl was held, who was addressed before,
// who is addressed after, and who is left as a question.
it.each<[string, string[], boolean, string[], string[], string[]]>([
  ['takes the place of who was addressed', [ANNA], false, [BEN], [ANNA], []],
  ['joins them with Ctrl', [BEN], true, [ANNA], [ANNA, BEN], []],
  ['stays once with Ctrl', [ANNA], true, [ANNA], [ANNA], []],
  ['is asked about when nobody knows the number', [NOBODY, BEN], false, [], [BEN], [NOBODY]],
  ['leaves nobody when only unknown', [NOBODY], false, [ANNA], [], [NOBODY]],
  ['is left out when the number is none', ['1234567890123456', BEN], false, [], [BEN], []],
  ['is left out when it is the user', [OWN, BEN], false, [], [BEN], []],
])('somebody named in a study %s', async (_, userIds, ctrlKey, before, after, pending) => {
  if (before.length) await store.selectContacts({ userIds: before, ctrlKey: false })
  await store.selectContacts({ userIds, ctrlKey })
  expect([chosen(), [...store.oPendingTabrixUnknownContacts.keys()]]).toEqual([after, pending])
  // One person or none counts as single mode, two or more do not.
  expect(session.selectionStore.oSingleMode).toBe(after.length < 2)
  await store.acceptTabrixUnknownContacts()
  // Accepting adds the unknown to those already addressed. In the fourth row [BEN] becomes [BEN,
  // NOBODY], and the question is closed.
  expect([chosen(), store.cHasPendingUnknownContacts]).toEqual([[...after, ...pending], false])
})

it('an account that bears none of the names in the studies is addressed only when the user agrees', async () => {
  lookUp = async () => ({ firstName: 'Clara', name: 'Moreau' })
  // Both accounts are called Clara Moreau. "MOREAU, C" shares the surname, so BEN is addressed at
  // once, while "Weber, Hanna" shares nothing and ANNA becomes a question.
  const names = { [ANNA]: ['Weber, Hanna'], [BEN]: ['MOREAU, C'] }
  await store.selectContacts({ userIds: [ANNA, BEN], ctrlKey: false, names })
  expect([chosen(), store.oOtherAccounts.map(({ contact }) => contact.id)]).toEqual([[BEN], [ANNA]])
  await store.answerOtherAccounts(false)
  expect([chosen(), store.oOtherAccounts]).toEqual([[BEN], []])
  // Refusing is not remembered: pressed again, ANNA is asked about again. With Ctrl, BEN stays
  // addressed while the question is open.
  await store.selectContacts({ userIds: [ANNA], ctrlKey: true, names })
  await store.answerOtherAccounts(true)
  expect(chosen()).toEqual([BEN, ANNA])
})

it('a question about somebody in a study belongs to the chat in which it was asked', async () => {
  lookUp = async id => (id === ANNA ? { firstName: 'Clara', name: 'Moreau' } : undefined)
  const names = { [ANNA]: ['Weber, Hanna'] }
  // One number of each kind: ANNA has another name, NOBODY has no account, and OWN adds no one.
  // The user's own number does not lead to self mode here, because a question is still open.
  await store.selectContacts({ userIds: [ANNA, NOBODY, OWN], ctrlKey: false, names })
  expect([store.oOtherAccounts.length, store.oPendingTabrixUnknownContacts.size]).toEqual([1, 1])
  // Choosing BEN elsewhere replaces those addressed. The store watches for that and drops both
  // kinds of question.
  await session.selectionStore.activateContactMode({ id: BEN } as ShortContact)
  expect([store.oOtherAccounts.length, store.oPendingTabrixUnknownContacts.size]).toEqual([0, 0])
})

it('who is found after somebody else has come to the front lands in no message', async () => {
  await store.selectContacts({ userIds: [ANNA], ctrlKey: false })
  // Takes the resolver of the held-back lookup, so that find() later lets the search for BEN go
  // on.
  let find = () => {}
  lookUp = () => new Promise<void>(resolve => (find = resolve))
  const looking = store.selectContacts({ userIds: [BEN], ctrlKey: false })
  const other = Object.assign(createTestSession(root), { navigatorsStore: { oTabs: [] } }) as unknown as SessionStore
  const { contactsStore, panelsStore, dashboardSearch } = session
  Object.assign(other, { userId: NOBODY, contactsStore, panelsStore, dashboardSearch })
  const selectionStore = new SelectionStore(root, other)
  Object.assign(other, { selectionStore })
  // The session changes while BEN is still being looked up. When he is found, neither the old
  // selection nor the new one may gain him.
  activate(other)
  find()
  await looking
  expect([chosen(), selectionStore.oParticipants.size]).toEqual([[ANNA], 0])
  // afterEach does not know this second SelectionStore, so the test ends it itself.
  selectionStore.destroy()
})

it('of two persons pressed one after the other the later one is addressed, whoever is found first', async () => {
  let find = () => {}
  lookUp = id => (id === ANNA ? new Promise<void>(resolve => (find = resolve)) : Promise.resolve())
  const first = store.selectContacts({ userIds: [ANNA], ctrlKey: false })
  await store.selectContacts({ userIds: [BEN], ctrlKey: false })
  // ANNA is found only after BEN was addressed. Her choice was overtaken when his began without
  // Ctrl, so the late result is thrown away.
  find()
  await first
  expect(chosen()).toEqual([BEN])
})

it.each([true, false])('who is found after others were chosen joins or replaces nobody (Ctrl: %s)', async ctrlKey => {
  const finds: (() => void)[] = []
  lookUp = () => new Promise<void>(resolve => finds.push(resolve))
  const looking = store.selectContacts({ userIds: [ANNA], ctrlKey })
  // A replacement outside this store overtakes a waiting choice too, even one made with Ctrl that
  // would otherwise join those addressed.
  await session.selectionStore.activateContactMode({ id: BEN } as ShortContact)
  finds[0]()
  await looking
  expect(chosen()).toEqual([BEN])
})

it('all who are pressed with Ctrl are addressed, however long it takes to find them', async () => {
  const finds: (() => void)[] = []
  lookUp = () => new Promise<void>(resolve => finds.push(resolve))
  // Both choices are begun before either person is found. With Ctrl the second does not overtake
  // the first, so both remain valid.
  const looking = [ANNA, BEN].map(id => store.selectContacts({ userIds: [id], ctrlKey: true }))
  for (const [i, find] of finds.entries()) {
    find()
    // Waits until this person is addressed before the next is found, which fixes the order ANNA,
    // BEN.
    await looking[i]
  }
  expect(chosen()).toEqual([ANNA, BEN])
})
