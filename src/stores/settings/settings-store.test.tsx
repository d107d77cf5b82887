/*
 * Runs the settings store against an in-memory database and a stubbed `fetch` that plays both the
 * app's own files and the settings folder. A test usually fills `folder`, starts a store,
 * announces versions through `receive` and then looks at the store, the database or the logged
 * requests. A second `start` in the same test uses the same database and so acts as a restart of
 * the app. The later tests cover the public settings, how they yield to a session, and the
 * conversion of colours.
 */
import { readFileSync } from 'node:fs'
import { runInThisContext } from 'node:vm'
import { readTranslationsFile } from '../../../scripts/translations-file'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { ColorTheme } from 'src/core/theme/appearance'
import { BaseStore } from 'src/core/base/base-store'
import { i18n, translate } from 'src/core/language/i18n'
import { Language } from 'src/core/language/languages'
import { createMemorySettings } from 'src/storage/memory-settings'
import { PublicSQL, SETTING_STATEMENTS } from 'src/storage/public-sql'
import { TEXTS_VERSION } from '../../texts/version'
import { hslToHex } from './bar-colors'
import { PublicSettingKey } from './public-settings'
import { collectPushTexts } from './push-texts'
import { checkSettingsFile, SETTINGS_FILES } from './settings-files'
import { SettingsStore } from './settings-store'
import { createTestRoot, createTestSession, runOn } from './test-settings'

/** As if it were the first edition, whatever edition it is. */
const readShipped = (name: string) =>
  name === 'vtranslate.json'
    ? readTranslationsFile()
    : { ...JSON.parse(readFileSync(`public/localSettings/${name}`, 'utf8')), version: 1 }
const textsOf = (language: Language) => JSON.parse(readFileSync(`src/texts/${language}.json`, 'utf8'))
const answer = (body: unknown, status = 200) => new Response(JSON.stringify(body), { status })

/** What the settings folder answers; the shipped copies come from disk. */
const folder = new Map<string, () => Response>()
/**
 * Holds only what was asked of the settings folder; shipped files and built-in texts are answered
 * before the log is written.
 */
const requests: string[] = []
const fetchFile = async (address: string) => {
  // Takes the last folder and the file name and drops the query:
  // `/settings/general_settings.json?v=5` gives `settings` and `general_settings.json`. So one
  // entry in `folder` answers both the cached and the uncached address.
  const [, place, name] = /(\w+)\/(\w+\.json)/.exec(address)!
  if (place === 'localSettings') return answer(readShipped(name))
  if (place === 'texts') return answer(textsOf(name.slice(0, 2) as Language))
  requests.push(address)
  // The entries are functions because the body of a `Response` can be read only once. A file
  // without an entry gives a 404.
  return folder.get(name)?.() ?? answer('', 404)
}

/**
 * Version 1 is what `readShipped` gives the general settings and the terms, so only a version
 * passed in is news for them.
 */
const announce = (versions: object) => ['c:aui', { gsVersion: 1, tpVersion: 1, vtVersion: 1, ...versions }] as const
/**
 * For tests that expect nothing to happen, where there is no change to wait for.
 */
const settle = () => new Promise(resolve => setTimeout(resolve, 20))
const untilAnswered = (store: SettingsStore) =>
  vi.waitFor(() => expect(store.oGeneralSettingsVersions.remote).toBeNull())
/**
 * Takes the names as the file spells them, such as `max_login_attempts`. The document is parsed
 * anew on each call, so changing it doesn't touch other tests.
 */
const generalSettings = (version: number, settings: object) => {
  const document = readShipped('general_settings.json')
  Object.assign(document.data.attributes.general_settings, settings)
  return { ...document, version }
}

let publicDb: PublicSQL
beforeEach(() => {
  runOn('shell')
  folder.clear()
  requests.length = 0
  vi.stubGlobal('fetch', fetchFile)
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(Math, 'random').mockReturnValue(0) // nobody waits before asking the settings folder
  publicDb = new PublicSQL(createMemorySettings('service'))
})

/** How the page's own script dresses the start screen. */
function readStartScreen() {
  const { classList, style } = document.documentElement
  // Run in the global context rather than imported, so that the script changes the same `document`
  // that is read below.
  runInThisContext(readFileSync('public/look.js', 'utf8'))
  return { dark: classList.contains('dark'), color: style.getPropertyValue('--splash-color') }
}

async function start() {
  const test = createTestRoot(publicDb)
  await test.settingsStore.initialize()
  await test.settingsStore.completeTranslations()
  return test
}

describe('the settings files', () => {
  it('ship in a form that the app takes, with fields for all who can register', () => {
    // No `expect` is needed, as `checkSettingsFile` throws when a file doesn't fit.
    for (const file of Object.values(SETTINGS_FILES)) checkSettingsFile<never>(file as never, readShipped(file.name))
    for (const language of Object.values(Language)) {
      const { term, policy } = readShipped('terms_and_policies.json').data[language]
      for (const { url } of [term, policy]) {
        // For `/legal/en.html#terms` this looks into `public/legal/en.html` for an element with
        // the id `terms`, so a link can't lead to a missing section.
        const [path, section] = url.split('#')
        expect(readFileSync(`public${path}`, 'utf8')).toContain(`id="${section}"`)
      }
    }
  })

  it('come from the app at the first start and from the database afterwards', async () => {
    const { settingsStore } = await start()
    expect(settingsStore.oGeneralSettings).toMatchObject({ id: '1', version: 1, maxLoginAttempts: 5 })
    expect(settingsStore.oGeneralSettings.usersFields).toMatchObject({
      private_user: { email: { required: true } },
      business_user: { position: { required: false } },
      company: { court: { editable: true } },
      department: { additional_info: { private: false } },
    })
    expect(settingsStore.cTermsAndConditionsDocument?.url).toMatch(/^https?:\/\/.+\/legal\/en\.html#terms$/)
    expect(settingsStore.oVTranslateVersions).toEqual({ local: TEXTS_VERSION, remote: null })
    settingsStore.destroy()

    // Only the built-in texts stay within reach, as they aren't kept in the database. The general
    // settings must therefore come from their row.
    vi.stubGlobal('fetch', async (address: string) => {
      if (!address.includes('/texts/')) throw new Error('offline')
      return fetchFile(address)
    })
    expect((await start()).settingsStore.oGeneralSettings.id).toBe('1')
  })

  it('start from the shipped copy when the stored one is damaged', async () => {
    // The first value isn't even JSON, so reading it counts as a missing row. The second can be
    // parsed but has no `attributes`, so the check refuses it and its version 9 must not win.
    const values = ['{"value":', '{"value":{"version":9,"data":{"id":"x"}}}']
    for (const value of values) {
      await publicDb.executeStatement('t', { statement: SETTING_STATEMENTS.write, values: ['GeneralSettings', value] })
      expect((await start()).settingsStore.oGeneralSettings.version).toBe(1)
    }
  })

  it('are fetched once for each newer version, also after a failure', async () => {
    const { settingsStore, receive } = await start()
    receive(...announce({}))
    receive(...announce({ gsVersion: 5 }))
    await untilAnswered(settingsStore)
    // A failed round asks twice, first with `?v=5` and then past the caches. `splice` empties the
    // log, so that the count below starts from here.
    const [first] = requests.splice(0)
    expect(first).toMatch(/\/settings\/general_settings\.json\?v=5$/)
    expect(settingsStore.oGeneralSettingsVersions.local).toBe(1)

    folder.set('general_settings.json', () =>
      answer(generalSettings(5, { max_login_attempts: 9, max_hold_duration: 0 })),
    )
    receive(...announce({ gsVersion: 5 }))
    await untilAnswered(settingsStore)
    // Version 5 is in force by now, so this repeated announcement must not add a request to the
    // one that succeeded.
    receive(...announce({ gsVersion: 5 }))
    await settle()
    expect(requests).toEqual([first])
    // The 0 sent for the hold duration isn't taken over: the store shows 600,000 instead.
    expect(settingsStore.oGeneralSettings).toMatchObject({ version: 5, maxLoginAttempts: 9, maxHoldDuration: 600_000 })
    settingsStore.destroy()
    expect((await start()).settingsStore.oGeneralSettings.maxLoginAttempts).toBe(9)
  })

  // The first two answers fail as JSON, the third by its status although its body is good, and the
  // fourth and last by the check. The older edition is a valid document, but its version 0 is
  // below the 1 in use.
  it.each<[string, () => Response]>([
    ['a page', () => new Response('<!doctype html>')],
    ['nothing', () => new Response('')],
    ['an error', () => answer(generalSettings(5, {}), 500)],
    ['a wrong type', () => answer(generalSettings(5, { max_login_attempts: 'many' }))],
    ['an older edition', () => answer(generalSettings(0, {}))],
    ['no version', () => answer({ data: readShipped('general_settings.json').data })],
  ])('stay in force when the settings folder answers %s', async (_, respond) => {
    folder.set('general_settings.json', respond)
    const { settingsStore, receive } = await start()
    const before = settingsStore.oGeneralSettings
    receive(...announce({ gsVersion: 5 }))
    await untilAnswered(settingsStore)
    // Shows that the answers were refused, not that nobody asked. The next line compares by
    // identity, so even an equal copy would fail.
    expect(requests).not.toHaveLength(0)
    expect(settingsStore.oGeneralSettings).toBe(before)
    expect((await publicDb.Setting.read.single('GeneralSettings')).version).toBe(1)
  })

  it('are asked for once more, past all caches, where these hold an older edition', async () => {
    // The cached address gives 4, which is below the announced 5, so `fetchEdition` asks again and
    // takes the 6.
    const editions = [4, 6]
    folder.set('general_settings.json', () => answer(generalSettings(editions.shift()!, {})))
    const { settingsStore, receive } = await start()
    receive(...announce({ gsVersion: 5 }))
    await vi.waitFor(() => expect(settingsStore.oGeneralSettings.version).toBe(6))
    // Cuts each address after its last `=`. The first ends in the version `5`, one character long,
    // the second in a value of 36 characters.
    expect(requests.map(address => address.replace(/.*=/, '').length)).toEqual([1, 36])
  })

  it('are fetched at the start, but spread over minutes where everybody hears of them at once', async () => {
    const TEXTS_KB = 211
    // The request is logged before the answer is made, so the first answer already has
    // `TEXTS_VERSION + 1`, as announced.
    folder.set('vtranslate.json', () => answer({ version: TEXTS_VERSION + requests.length, data: { en: {} } }))
    const { receive } = await start()
    receive(...announce({ vtVersion: TEXTS_VERSION + 1 }))
    await vi.waitFor(() => expect(requests).toHaveLength(1))
    await settle()

    const waits: number[] = []
    // Notes each delay and never runs the callback, so the announcements below start no downloads.
    const wait = vi
      .spyOn(globalThis, 'setTimeout')
      .mockImplementation(((_: unknown, time = 0) => waits.push(time)) as never)
    // With the fixed 0 from `beforeEach` all delays would be the same, and there would be no
    // spread to measure.
    vi.mocked(Math.random).mockRestore()
    // From 2 to 1001, each version is newer than the one before, so that one store can stand for a
    // thousand devices.
    for (let version = 2; version < 1002; version++) receive(...announce({ vtVersion: TEXTS_VERSION + version }))
    wait.mockRestore()
    expect(waits).toHaveLength(1000)
    // Counts the delays in the ten seconds that begin with each delay. The fullest such span
    // always begins with one of them, so none is missed.
    const spans = waits.map(from => waits.filter(time => time >= from && time < from + 10_000).length)
    // So many of a thousand devices in ten seconds are ten times as many of 100,000 in one.
    const busiest = Math.max(...spans)
    // With 211 for each device, 71 of the thousand in one span pass with 149.81, while 72 would
    // fail with 151.92.
    expect((busiest * 10 * TEXTS_KB) / 1000).toBeLessThan(150)
  })

  it('of which the app hears before it has all of its own texts are fetched at the start, too', async () => {
    const version = TEXTS_VERSION + 1
    folder.set('vtranslate.json', () => answer({ version, data: { en: {} } }))
    // At 0 even a spread fetch would come at once. At 0.5 it would come too late for the limit of
    // 1000 ms below, so passing means that nothing was spread.
    vi.mocked(Math.random).mockReturnValue(0.5)
    const { settingsStore, receive } = createTestRoot(publicDb)
    await settingsStore.initialize()
    // Must stay between the two calls: the announcement arrives when the store has started but its
    // translations aren't complete.
    receive(...announce({ vtVersion: version }))
    await settingsStore.completeTranslations()
    await vi.waitFor(() => expect(settingsStore.oVTranslateVersions).toEqual({ local: version, remote: null }), 1000)
  })

  it('change the texts on the spot, and keep those that a newer edition lacks', async () => {
    const { receive } = await start()
    const { quit, cancel, back } = textsOf(Language.En).buttons
    expect(translate('buttons.quit')).toBe(quit)
    const version = TEXTS_VERSION + 1
    // Only `quit` is fit to use. `cancel` is a record in place of a text, `back` is blank, and
    // `headers` below is a text in place of a whole section, so the built-in ones stay.
    const buttons = { quit: 'Leave %{name}', cancel: { not: 'a text' }, back: ' ' }
    folder.set('vtranslate.json', () => answer({ version, data: { en: { buttons, headers: 'Headers' } } }))
    receive(...announce({ vtVersion: version }))
    // The angle brackets also show that a filled-in value isn't escaped.
    await vi.waitFor(() => expect(translate('buttons.quit', { name: '<Quorl>' })).toBe('Leave <Quorl>'))
    expect([translate('buttons.cancel'), translate('buttons.back')]).toEqual([cancel, back])
    expect(translate('headers.quorl_directory')).toBe(textsOf(Language.En).headers.quorl_directory)
  })

  it('give way to the texts of a newer app', async () => {
    const data = { en: { buttons: { quit: 'Old' } } }
    // One below `TEXTS_VERSION`, so `apply` returns before it lays this over the built-in texts.
    await publicDb.Setting.createUpdate('Translations', { version: TEXTS_VERSION - 1, data })
    await start()
    expect(translate('buttons.quit')).toBe(textsOf(Language.En).buttons.quit)
  })

  it('show every language, also when the server has gone back to an older edition', async () => {
    i18n.setTexts(Language.Tr, {}) // what other tests have left
    const older = { ...readTranslationsFile(), version: TEXTS_VERSION - 1 }
    const isTranslations = (address: string) => address.endsWith('vtranslate.json')
    // Matches only addresses that end in the file name; any with a query still go to `fetchFile`.
    vi.stubGlobal('fetch', async (address: string) => (isTranslations(address) ? answer(older) : fetchFile(address)))
    const { settingsStore } = await start()
    settingsStore.setPublicInterfaceLanguage(Language.Tr)
    await settle()
    expect(translate('buttons.quit')).toBe(textsOf(Language.Tr).buttons.quit)
  })

  it('give phones whole notices, whatever the stored edition lacks', async () => {
    runOn('phone')
    // Where there is no phone, its plugin writes down what it is told.
    const log = vi.spyOn(console, 'log').mockReturnValue()
    const labels = { notification_missed_call_body: 'Pech', notification_incoming_call_body: { not: 'a text' } }
    // With German alone, `collectPushTexts` would throw on this document, so the store has to fill
    // it up from the shipped texts first.
    const document = { version: TEXTS_VERSION, data: { de: { content: { labels } } } }
    await publicDb.Setting.createUpdate('Translations', document)
    await start()
    await vi.waitFor(() => expect(log).toHaveBeenCalled())
    const shipped = collectPushTexts(readShipped('vtranslate.json').data)
    // Only the German text for missed calls comes through. The one for incoming calls isn't a
    // string and gives way to the shipped one.
    expect(log.mock.lastCall![1]).toEqual({ ...shipped, missedCallBody: { ...shipped.missedCallBody, de: 'Pech' } })
  })

  it('hold what phones show while the app sleeps', () => {
    const { data } = readShipped('vtranslate.json')
    data.en.content.labels.notification_missed_call_body = 'Missed call'
    // A missing label leads to the fallback, while a missing language, as in the last line of this
    // test, makes the whole collection fail.
    delete data.de.content.labels.notification_missed_call_body
    expect(collectPushTexts(data).missedCallBody).toMatchObject({ en: 'Missed call', de: 'Missed call body' })
    expect(() => collectPushTexts({ en: data.en })).toThrow('no texts for de')
  })
})

describe('the public settings', () => {
  it('outlive a restart and are not written back by it', async () => {
    const { settingsStore } = await start()
    const custom = { theme: ColorTheme.Custom, color: { hue: 200, saturation: 25 } }
    settingsStore.setPublicInterfaceLanguage(Language.De)
    settingsStore.setPublicColorTheme(custom)
    settingsStore.setPublicDarkTheme(true)
    settingsStore.setPublicLastActiveUser('7')
    expect(readStartScreen()).toEqual({ dark: true, color: '200, 25%' })
    settingsStore.destroy()

    // Set up only after the first run has made its changes, so that it sees nothing but what the
    // restart writes.
    const write = vi.spyOn(publicDb.Setting, 'createUpdate')
    const { settingsStore: next, root } = await start()
    expect(next).toMatchObject({ oPublicColorTheme: custom, oPublicDarkTheme: true, oPublicLastActiveUser: '7' })
    expect(next.cPublicRestData).toEqual({ type: 'Public', locale: 'de' })
    expect(document.documentElement.lang).toBe('de')
    expect(translate('buttons.quit')).toBe(textsOf(Language.De).buttons.quit)
    expect(root.themeStore).toMatchObject({ oColorTheme: custom, oDarkTheme: true })
    expect(write).not.toHaveBeenCalled()
  })

  // The last value names a real theme but lacks its colour, so a look at `theme` alone wouldn't
  // do.
  it.each([5, 'x', true, {}, [], { theme: 'Custom', color: null }])(
    'start from their defaults where %j is stored',
    async value => {
      // Started while the database is still empty, to learn the defaults. Afterwards every row
      // gets the same unfit value.
      const { settingsStore: initial } = await start()
      for (const key of Object.values(PublicSettingKey)) await publicDb.Setting.createUpdate(key, value)
      const { settingsStore, root } = await start()
      for (const name of ['oPublicInterfaceLanguage', 'oPublicColorTheme', 'oPublicInterfaceTextSize'] as const) {
        expect(settingsStore[name]).toEqual(initial[name])
      }
      // `true` is the one value in the list that fits a setting, so the dark theme takes it and is
      // off for the others.
      expect(settingsStore.oPublicDarkTheme).toBe(value === true)
      expect(root.themeStore.oColorTheme).toEqual(initial.oPublicColorTheme)
    },
  )

  it('take a language whose texts are out of reach as soon as there is a connection', async () => {
    const { settingsStore } = createTestRoot(publicDb)
    await settingsStore.initialize()
    const told = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
    // Switched on only after the store has started, so that the half minute offline passes at
    // once.
    vi.useFakeTimers()
    try {
      vi.stubGlobal('fetch', () => Promise.reject(new Error('offline')))
      settingsStore.setPublicInterfaceLanguage(Language.It)
      await vi.advanceTimersByTimeAsync(30_000)
      // However often the texts are tried in that time, the user is told once.
      expect(told.mock.calls).toEqual([[{ message: 'flash.errors.no_connection' }]])
      expect(document.documentElement.lang).not.toBe('it')

      vi.stubGlobal('fetch', fetchFile)
      window.dispatchEvent(new Event('online'))
      await vi.waitFor(() => expect(document.documentElement.lang).toBe('it'))
    } finally {
      // In `finally`, as a failed expectation would otherwise leave the fake clock to the tests
      // that follow.
      vi.useRealTimers()
    }
  })

  it('give way to those of the active session', async () => {
    const { settingsStore, activate, root } = await start()
    settingsStore.setPublicDarkTheme(true)
    const session = createTestSession(root)
    session.userSettingsStore.setInterfaceLanguage(Language.Fr)
    session.userSettingsStore.assignDefaultTheme()
    activate(session)
    // The public dark theme is on and the session's is off, so false shows that the session
    // decides.
    expect(settingsStore).toMatchObject({ cInterfaceLanguage: 'fr', cDarkTheme: false })
    expect(root.themeStore.oDarkTheme).toBe(false)
    await vi.waitFor(() => expect(document.documentElement.lang).toBe('fr'))
    session.userSettingsStore.setInterfaceLanguage('' as Language)
    session.userSettingsStore.setDarkTheme(true)
    expect(settingsStore.cInterfaceLanguage).toBe('en')
    activate(null)
    // The session's own dark theme is still on, so the false below can only come from the public
    // setting.
    settingsStore.setPublicDarkTheme(false)
    expect(root.themeStore.oDarkTheme).toBe(false)
  })

  it('remember in the Android app which version its user knows', async () => {
    runOn('phone', { isAndroidApp: true })
    vi.spyOn(console, 'log').mockReturnValue()
    const { settingsStore } = await start()
    expect(settingsStore.oUpdateInformedVersion).toMatch(/^\d+\.\d+/)
    expect(await publicDb.Setting.read.single('PublicUpdateInformedVersion')).toBe(settingsStore.oUpdateInformedVersion)
  })
})

it('writes palette entries as colours', () => {
  // Half of 255 is 127.5, which is rounded up to 128, or `80` in hex.
  expect(hslToHex('0,0%,50%')).toBe('#808080')
  // Green is the largest part at 62.5% (159, `9f`), red the smallest at 37.5% (96, `60`), and blue
  // lies a third of the way between them (117, `75`).
  expect(hslToHex('140,25%,50%')).toBe('#609f75')
  expect(SettingsStore.getFormattedPaletteColor('140,25%,50%')).toBe('hsl(140,25%,50%)')
})
