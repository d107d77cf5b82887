/*
 * Checks what the page remembers and which messages of its host it obeys. A test may first lay
 * values into storage, then opens a page, speaks to it as the host through `tell`, and reads the
 * stores or what the page sent, which gathers in `heard`. Storage and the web flag in QidoStorage
 * outlive a page, so a second page in one test finds what the first has left, and they are reset
 * after each test.
 */
import { Language } from 'src/core/language/languages'
import { IframeQidoMessageIn, IframeQidoMessageOut } from 'src/core/study-search/messages'
import { afterEach, expect, it, vi } from 'vitest'
import * as notices from '../notices'
import { QidoStorageKey } from 'src/core/study-search/stored-searches'
import { QidoStorage } from './qido-storage'
import { json, openTestPage, SERVER } from './test-page'
import { parseUrlPayload } from './url-payload'

vi.mock('../notices', () => ({ notifyError: vi.fn() }))

const open = () => openTestPage(() => json([]))
/**
 * Writes the same `{ value }` wrapping as QidoStorage.setValue, but past the stores, so it can
 * play an earlier run or another search in the same browser.
 */
const store = (key: string, value: unknown) => localStorage.setItem(key, JSON.stringify({ value }))

// The web flag belongs to the module, not to a page: left on, it would send the next test to
// sessionStorage.
afterEach(() => {
  QidoStorage.setIsWeb(false)
  localStorage.clear()
  sessionStorage.clear()
  vi.useRealTimers()
})

it('in a browser the title, the last search and the columns are there again after a reload', () => {
  // This key is not among QidoStorageKey, so the move to sessionStorage has to leave it where it
  // is.
  localStorage.setItem('Another', 'of the app')
  const enter = () => {
    const page = open()
    page.tell(IframeQidoMessageIn.UpdateEnvironment, { isWeb: true })
    return page.root.settingsStore
  }
  const first = enter()
  first.setTitle('Nordhafen')
  first.setDicomGridFieldsOrder(['gender'])
  first.setDicomFormFields({ a: { PatientId: '7' } as never })
  // Only the flag goes back. The values stay in sessionStorage, where the second page finds them
  // once its host has said `isWeb`.
  QidoStorage.setIsWeb(false) // as at the start of a page
  const second = enter()
  expect([second.oTitle, second.oDicomGridFieldsOrder, second.cActiveDicomFormFields]).toEqual([
    'Nordhafen',
    ['gender'],
    { PatientId: '7' },
  ])
  // Setting the title marked it as configured by a reaction. The logo was never touched, so its
  // mark stays off.
  expect([second.oTitleConfiguredOnce, second.oLogoConfiguredOnce]).toEqual([true, false])
  expect(Object.keys(localStorage)).toEqual(['Another'])
})

it('each user has their own archives, and those from older versions go to whoever comes first', () => {
  // A bare list is the form from before archives were filed by user. The broken entry lacks an
  // address and more, so it is dropped on reading.
  store(QidoStorageKey.PacsServers, [SERVER, { id: 'broken' }])
  // No archive has this id, so the choice falls back to null, which means the first archive.
  store(QidoStorageKey.ActivePacsId, 'gone')
  // One form for all archives is known by its StudyDate. It moves under the first archive's id,
  // which is why it is found as the active one below.
  store(QidoStorageKey.DicomFormFields, { StudyDate: { id: 'Any' }, PatientId: '12' })
  const { root, tell } = openTestPage(() => json([]), [SERVER])
  const { settingsStore } = root
  expect([settingsStore.oActivePacsId, settingsStore.cActiveDicomFormFields?.PatientId]).toEqual([null, '12'])
  // The old list already belongs to u1, so a second user finds nothing, and u1 finds it again
  // afterwards.
  tell(IframeQidoMessageIn.UpdateUserId, { userId: 'u2' })
  expect(settingsStore.oPacsServers).toEqual([])
  tell(IframeQidoMessageIn.UpdateUserId, { userId: 'u1' })
  expect(settingsStore.oPacsServers).toEqual([SERVER])
})

it('an archive that another search beside this one has added stays, and what is shown here too', () => {
  const { root, tell } = open()
  const { settingsStore, pacsStore } = root
  settingsStore.setActivePacsId('a')
  const added = { ...SERVER, id: 'b' }
  store(QidoStorageKey.PacsServers, { u1: [SERVER, added] })
  store(QidoStorageKey.ActivePacsId, { u1: 'b' })
  // A browser raises this event only in the other documents of an origin, so a change made in the
  // test's own window has to be announced by hand.
  window.dispatchEvent(new StorageEvent('storage', { key: QidoStorageKey.PacsServers }))
  tell(IframeQidoMessageIn.UpdateUserId, { userId: 'u1' }) // a third one has opened
  // Storage names b as the active archive by now, yet a stays selected: naming the same user again
  // must not change what is shown here.
  expect([settingsStore.oPacsServers, pacsStore.cSelectedPacs?.id]).toEqual([[SERVER, added], 'a'])
})

it('the search that was made beside this one stays, until its archive is deleted', () => {
  const { settingsStore, pacsStore } = open().root
  const search = (PatientId: string) => ({ PatientId }) as never
  settingsStore.setDicomFormFields({ a: search('1') })
  store(QidoStorageKey.DicomFormFields, { a: search('1'), b: search('2') })
  window.dispatchEvent(new StorageEvent('storage', { key: QidoStorageKey.DicomFormFields }))
  // Forms are stored as a whole. Without the event before, this spread would lack b, and the write
  // would wipe out the other search's form.
  settingsStore.setDicomFormFields({ ...settingsStore.oDicomFormFields, a: search('3') })
  expect(QidoStorage.getValue(QidoStorageKey.DicomFormFields)).toEqual({ a: search('3'), b: search('2') })
  pacsStore.removePacsServer('a')
  expect(QidoStorage.getValue(QidoStorageKey.DicomFormFields)).toEqual({ b: search('2') })
})

it('unreadable values count as none', () => {
  // The three fail at different steps: the first is no JSON, the second parses to null, and the
  // third is read well but is not a list of texts. The fields keep their defaults each time.
  localStorage.setItem(QidoStorageKey.Title, 'abc')
  localStorage.setItem(QidoStorageKey.PacsServers, 'null')
  store(QidoStorageKey.DicomGridFieldsOrder, { not: 'a list' })
  const { settingsStore } = open().root
  expect([settingsStore.oTitle, settingsStore.oDicomGridFieldsOrder]).toEqual(['', []])
})

// In the second row each value is nearly right: an unknown language, a theme in small letters, a
// colour without its #. Such a value is left out, not replaced by a default.
it.each([
  ['?locale=fr&theme=Dark&primaryColor=%23a0B1c2', { locale: 'fr', theme: 'Dark', primaryColor: '#a0B1c2' }],
  ['?locale=xx&theme=dark&primaryColor=a0B1c2', {}],
])('of the address %s is kept %j', (query, expected) => {
  expect(parseUrlPayload(query)).toEqual(expected)
})

it('listens to its host alone', () => {
  const { root, tell } = open()
  const { settingsStore, themeStore } = root
  // Neither the page's own window nor some other object is the host, even with a message that is
  // well formed.
  for (const source of [window, {}]) tell(IframeQidoMessageIn.UpdateLanguage, { language: 'de' }, source)
  tell(IframeQidoMessageIn.UpdateLanguage, { language: 'de' }, undefined, 'https://evil.example')
  tell(IframeQidoMessageIn.UpdateLanguage, { language: 'xx' })
  // Every plain object inherits a member of this name, so looking up a handler without care would
  // find one.
  tell('constructor' as never, {})
  expect(settingsStore.oInterfaceLanguage).toBe(Language.En)
  // The same channel with valid values: it shows that the silence before was a refusal and not a
  // listener that hears nothing.
  tell(IframeQidoMessageIn.UpdateLanguage, { language: 'ar' })
  tell(IframeQidoMessageIn.UpdateTheme, { darkMode: true, color: { hue: 200, saturation: 50 } })
  expect([settingsStore.oInterfaceLanguage, settingsStore.oDarkMode]).toEqual([Language.Ar, true])
  expect(themeStore.cPalettes.main1).toBe('200,50%,6%')
})

it('answers about logins find their requests in any order, and a late one finds none', async () => {
  vi.useFakeTimers()
  const { root, heard, tell } = open()
  const { iframeComStore } = root
  const asked = ['a', 'b', 'c'].map(username => iframeComStore.encryptCredentials({ username, password: '' }))
  // Caught at once, because the time-out rejects this promise before the test awaits it, and that
  // would count as an unhandled rejection.
  const late = asked[2].catch(String)
  const requests = heard.filter(({ type }) => type === IframeQidoMessageOut.EncryptCredentials)
  // Answered b first, then a. Each answer carries its request's payload back, so the results still
  // come as A, B in the order of asking.
  for (const { payload } of requests.slice(0, 2).reverse())
    tell(IframeQidoMessageIn.EncryptCredentials, { ...payload, username: payload.username.toUpperCase() })
  expect((await Promise.all(asked.slice(0, 2))).map(({ username }) => username)).toEqual(['A', 'B'])
  await vi.advanceTimersByTimeAsync(10_000)
  // The answer for c comes after its ten seconds are over and must not change the rejection.
  tell(IframeQidoMessageIn.EncryptCredentials, requests[2].payload)
  expect(await late).toContain('Async iframe message timed out')
})

it('a host that cannot read a login is not waited for', async () => {
  const { root, heard, tell } = open()
  const reading = root.iframeComStore.decryptCredentials({ username: 'a', password: 'b' }).catch(String)
  // The timers are real here: the failure has to end the request by itself, without the time-out.
  tell(IframeQidoMessageIn.DecryptCredentials, { requestId: heard.at(-1)!.payload.requestId, isFailed: true })
  expect(await reading).toContain('cannot read')
})

it('a login that cannot be read is told once, and asked for again when the archive is edited', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  const page = openTestPage(() => json([]), [{ ...SERVER, username: 'u', password: 'p' }])
  const { pacsStore } = page.root
  const read = () => pacsStore.getDecryptedCredentials(pacsStore.cSelectedPacs!)
  const both = Promise.all([read(), read()])
  await vi.advanceTimersByTimeAsync(10_000)
  // The third read comes back without the clock moving on, so the failure is remembered and the
  // host is not waited for again.
  expect([...(await both), await read()]).toEqual([null, null, null])
  expect(vi.mocked(notices.notifyError).mock.calls).toEqual([
    [expect.any(String), expect.stringContaining(SERVER.title)],
  ])

  // Somebody else was in front of the window, and is no longer.
  page.tell(IframeQidoMessageIn.UpdateUserId, { userId: 'u1' })
  const again = read()
  page.answerCredentials()
  expect(await again).toEqual({ username: 'u', password: 'p' })

  // The blanks are trimmed, and the test's host encrypts by turning the letters round: ` new ` is
  // stored as `wen` and read back as `new`.
  const saved = pacsStore.updatePacsServer({ ...pacsStore.cSelectedPacs!, username: ' new ', password: 'pw' })
  page.answerCredentials()
  expect([await saved, pacsStore.cSelectedPacs!.username]).toEqual([true, 'wen'])
  const fresh = read()
  page.answerCredentials()
  expect(await fresh).toEqual({ username: 'new', password: 'pw' })
})

it('an archive without a login is saved without asking the host, one with a login not unless it answers', async () => {
  vi.useFakeTimers()
  vi.spyOn(console, 'error').mockReturnValue()
  const { root, heard } = open()
  // Forgets what the page said while opening, so that the count below holds only what adding an
  // archive sends.
  heard.length = 0
  const add = (username: string) =>
    root.pacsStore.addPacsServer({ title: 'B', url: 'https://b', username, password: '' })
  // A name of blanks counts as no login. The two archives are the page's own and the new one.
  expect([await add('  '), heard.length, root.settingsStore.oPacsServers.length]).toEqual([true, 0, 2])
  const failed = add('me')
  await vi.advanceTimersByTimeAsync(10_000)
  expect([await failed, root.pacsStore.oError, root.settingsStore.oPacsServers.length]).toEqual([false, true, 2])
})
