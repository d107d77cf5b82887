import { autorun } from 'mobx'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import type { ApiResult } from 'src/api/rest-core'
import { LocalEvents, LocalEventType } from 'src/core/base/local-events'
import { CameraFramerate, CameraResolution } from 'src/core/media/media-enums'
import { ListType } from 'src/core/records/record-enums'
import { getLocalTimezone, TimeZone } from 'src/core/time/time-zones'
import { TEST_ENGINES } from 'src/storage/engine/test-engines'
import type { PrivateSQL } from 'src/storage/private-sql'
import { openTestDatabase } from 'src/storage/test-database'
import { createTestRoot, createTestSession, runOn } from './test-settings'
import {
  USER_SETTING_NAMES,
  USER_SETTINGS_BINDINGS,
  type UserSetting,
  WEB_USER_SETTINGS_BINDINGS,
} from './user-settings'
import { toggleFilter, type UserSettingsStore } from './user-settings-store'
import { fromStored, toStored } from './user-settings-storage'

/**
 * Outlives the single store, so a second one finds what the first has written. A missing key gives
 * null, as in a browser.
 */
const stored = new Map<string, string>()
vi.stubGlobal('localStorage', {
  getItem: (key: string) => stored.get(key) ?? null,
  setItem: (key: string, value: string) => stored.set(key, value),
})

/**
 * For settings where a made-up value would be rejected on loading, or where a certain one is
 * wanted. The devices are those of `createTestRoot`, and the time zone is picked to differ from
 * the machine's own, or a restored value couldn't be told from the automatic one.
 */
const EXAMPLES: Partial<Record<UserSetting, unknown>> = {
  SelectedMicrophone: 'id of Desk',
  SelectedSpeaker: 'id of Headset',
  SelectedCamera: 'id of Webcam',
  SelectedListTypes: [ListType.Cc, ListType.Bcc],
  Timezone: getLocalTimezone() === TimeZone.P3 ? TimeZone.M3 : TimeZone.P3,
  InterfaceLanguage: 'de',
  InterfaceTextSize: 'Large',
  ChatGridLayout: 'Portrait',
  ChatGridSize: 'Large',
  ViewerRightClickBind: 'ZoomUpDown',
  ViewerMiddleClickBind: 'AntnArrow',
  SharingQuality: 'High',
  SharingFramerate: 'F15',
  SearchEngine: 'Qwant',
  PanelsState: { Home: 400 },
  WantedBlocks: { 1: true },
  VideoModificator: { type: 'BackgroundBlur' },
}

/** Another value of the same kind than the one that a setting has. */
function otherValue(name: UserSetting, value: unknown) {
  if (name in EXAMPLES) return EXAMPLES[name]
  if (typeof value === 'boolean') return !value
  if (typeof value === 'number') return value + 1
  if (Array.isArray(value)) return [...value, `another of ${name}`]
  // Null fails the first check and gets a text like a string does: an unset
  // `DicomBridgeStoragePath` becomes 'other DicomBridgeStoragePath'.
  return value && typeof value === 'object' ? { ...value, added: { to: name } } : `other ${name}`
}

const read = (store: UserSettingsStore, name: UserSetting): unknown => store[`o${name}`]
const set = (store: UserSettingsStore, name: UserSetting, value: unknown) =>
  (store[`set${name}`] as (value: unknown) => void)(value)

/**
 * Each call makes a new root and session. Given the same database, it acts as a restart; given
 * none, it starts from an empty one.
 */
async function openStore(db?: PrivateSQL) {
  const { root } = createTestRoot()
  const { userSettingsStore } = createTestSession(root, db)
  await userSettingsStore.initSettingsFromStorage()
  return userSettingsStore
}

const errors: string[] = []
// Subscribed once for the whole run; the list is emptied before each test and not replaced, as
// this callback holds on to it.
LocalEvents.subscribe({ type: LocalEventType.Error, callback: ({ payload }) => errors.push(payload.error.message) })

beforeEach(() => {
  // `runOn` changes a shared object, so a platform chosen by one test would otherwise last into
  // the next.
  runOn('shell')
  stored.clear()
  errors.length = 0
  vi.spyOn(console, 'error').mockReturnValue()
})

it('names every stored setting once, under the ids that installed apps know', () => {
  const ids = USER_SETTINGS_BINDINGS.map(({ settingId }) => settingId)
  // A new row in the table changes this number. The ids are what stored rows are found by, so
  // renaming one would lose the users' values.
  expect(new Set(ids).size).toBe(75)
  expect(ids[0]).toBe('UserInterfaceLanguage')
  expect(ids.at(-1)).toBe('UserIndexedText')
  // Name and id may differ: the name can change in the code while the id stays.
  expect(USER_SETTINGS_BINDINGS).toContainEqual({ settingId: 'UserViewerModalityConfig', name: 'ViewerModalityBinds' })
})

it('tracks reads, sets by bound actions and differs by device at first', () => {
  const { root } = createTestRoot()
  const { userSettingsStore: store } = createTestSession(root)
  const seen: boolean[] = []
  const stop = autorun(() => seen.push(store.oDarkTheme))
  // Taken off the store on purpose: the call below works only if the setter is bound.
  const { setDarkTheme } = store
  setDarkTheme(true)
  setDarkTheme(true)
  stop()
  // The autorun runs once at the start and once for the change; setting true a second time wakes
  // nobody.
  expect(seen).toEqual([false, true])
  // Binding happens once for each store, so repeated reads give the same function.
  expect(store.setDarkTheme).toBe(setDarkTheme)
  expect(store).toMatchObject({ oAutoreadMessagePeriod: 0, oAcceptQmailSize: 100, oSelectedCamera: null })

  // Defaults are chosen when a store is constructed, so the platform is switched before a new
  // session is made.
  runOn('browser')
  expect(createTestSession(root).userSettingsStore.oAutoreadMessagePeriod).toBe(20_000)
  runOn('phone')
  expect(createTestSession(root).userSettingsStore).toMatchObject({ oAcceptQmailSize: 10, oSelectedCamera: 'user' })
})

describe('in the apps', () => {
  let engine: Awaited<ReturnType<(typeof TEST_ENGINES)[0]['start']>>
  let db: PrivateSQL
  beforeAll(async () => {
    engine = await TEST_ENGINES[0].start()
  })
  afterAll(() => engine.end())
  // The engine is shared because only its data must be fresh: each test opens its own database.
  beforeEach(async () => {
    ;({ db } = await openTestDatabase(engine.sqlite, '1'))
  })

  it('brings every changed setting back after a restart and writes nothing by itself', async () => {
    const first = await openStore(db)
    expect(await db.Setting.read.all()).toEqual(new Map())
    const expected = Object.fromEntries(
      USER_SETTINGS_BINDINGS.map(({ name }) => [name, otherValue(name, read(first, name))]),
    )
    // Each call sets off a write that nobody awaits here; the second store has to find them all.
    for (const [name, value] of Object.entries(expected)) set(first, name as UserSetting, value)
    first.destroy()

    // Set up before the second store opens, so that a write during loading would be noticed.
    const write = vi.spyOn(db.Setting, 'createUpdate')
    const second = await openStore(db)
    expect(Object.fromEntries(USER_SETTINGS_BINDINGS.map(({ name }) => [name, read(second, name)]))).toEqual(expected)
    expect(write).not.toHaveBeenCalled()

    // Neither call may write. The same value doesn't wake the reaction, and a device of null has
    // no label, so the stored label is kept.
    second.setDarkTheme(second.oDarkTheme)
    second.setSelectedMicrophone(null)
    expect(write).not.toHaveBeenCalled()
    // The content is the same but the array is new. Settings are compared by reference, so this
    // counts as a change.
    second.setNavigatorBookmarks([...second.oNavigatorBookmarks])
    expect(write).toHaveBeenCalledExactlyOnceWith('UserNavigatorBookmarks', second.oNavigatorBookmarks)
    second.destroy()
    // The setter still works after `destroy`, but the reactions that store are gone.
    second.setDarkTheme(!second.oDarkTheme)
    expect(write).toHaveBeenCalledTimes(1)
  })

  it('says once that a full disk keeps no setting, and again after one was kept', async () => {
    const store = await openStore(db)
    const write = vi.spyOn(db.Setting, 'createUpdate').mockRejectedValue(new Error('disk is full'))
    // Changes two settings, which makes two writes, and waits until all writes so far are settled.
    const change = async () => {
      store.setDarkTheme(!store.oDarkTheme)
      store.setInvertChat(!store.oInvertChat)
      await Promise.allSettled(write.mock.results.map(({ value }) => value))
    }
    await change()
    await change()
    // Four writes have failed by now, and the first alone was reported.
    expect(errors).toEqual(['flash.errors.settings_not_stored'])
    write.mockResolvedValueOnce()
    await change()
    // Of the two writes the first succeeds and resets the memory of the failure, so the second is
    // reported again.
    expect(errors).toHaveLength(2)
  })

  it('starts a setting whose row is damaged from its default', async () => {
    // The first row breaks off in the middle, the second has no value, and the third is sound:
    // damage in one row must not affect the others.
    const rows = { UserDarkTheme: '{"value":tr', UserRingToneVolume: '{}', UserUse24HourTime: '{"value":false}' }
    for (const values of Object.entries(rows)) {
      // Written by a plain statement, since `createUpdate` would turn the value into proper JSON.
      await db.executeStatement('test', { statement: 'INSERT INTO Setting VALUES (?, ?)', values })
    }
    const store = await openStore(db)
    expect(store).toMatchObject({ oInitialized: true, oDarkTheme: false, oRingToneVolume: 0.6, oUse24HourTime: false })
  })

  it.each([5, 'x', true, null, {}, [], [5], { theme: 5 }, { Home: 'x' }])(
    'takes nothing of a wrong type from the table: %j',
    async value => {
      // The default theme, taken while the table is still empty, to compare with afterwards.
      const { oColorTheme } = await openStore(db)
      // The same value goes to every setting. For some it is of the right type, as true is for a
      // switch or 5 for a volume, so those are checked by type alone.
      for (const { settingId } of USER_SETTINGS_BINDINGS) await db.Setting.createUpdate(settingId, value)
      expect(await openStore(db)).toMatchObject({
        oInitialized: true,
        oInterfaceLanguage: 'en',
        oInterfaceTextSize: 'Original',
        oSearchEngine: 'DuckDuckGo',
        oColorTheme,
        oDarkTheme: expect.any(Boolean),
        oRingToneVolume: expect.any(Number),
        oSelectedListTypes: expect.any(Array),
        oPanelsState: {},
        oVideoModificator: null,
      })
    },
  )

  it('starts with the defaults when the table cannot be read', async () => {
    vi.spyOn(db.Setting.read, 'all').mockRejectedValue(new Error('closed'))
    // The start has to be completed in spite of the error: until `oInitialized` is true, no change
    // would be stored.
    expect((await openStore(db)).oInitialized).toBe(true)
  })

  it('follows the zone of the device unless told otherwise', async () => {
    // The automatic choice is on by default, so this stored zone is passed over until it is
    // switched off.
    await db.Setting.createUpdate('UserTimezone', EXAMPLES.Timezone)
    expect((await openStore(db)).oTimezone).toBe(getLocalTimezone())
    await db.Setting.createUpdate('UserAutoSetTimezone', false)
    const store = await openStore(db)
    expect(store.oTimezone).toBe(EXAMPLES.Timezone)
    // Switching it on again takes the device's zone at once, without a restart.
    store.setAutoSetTimezone(true)
    expect(store.oTimezone).toBe(getLocalTimezone())
  })
})

it('keeps three settings in a browser, and nothing else', async () => {
  runOn('browser')
  // Not valid JSON. It is read as missing and later replaced by a good value.
  stored.set('WebSpeaker', 'damaged')
  const first = await openStore()
  // `Initialized` is left out because its other value is false, and that would silence the storing
  // of all that follow.
  for (const name of USER_SETTING_NAMES)
    if (name !== 'Initialized') set(first, name, otherValue(name, read(first, name)))
  // Labels are stored and not ids; the second store finds the ids again among its own devices.
  expect(Object.fromEntries(stored)).toEqual({
    WebCamera: '{"value":"Webcam"}',
    WebMicrophone: '{"value":"Desk"}',
    WebSpeaker: '{"value":"Headset"}',
  })
  const second = await openStore()
  for (const { name } of WEB_USER_SETTINGS_BINDINGS) expect(read(second, name)).toBe(EXAMPLES[name])
  expect(second.oDarkTheme).toBe(false)
})

it('remembers devices by label', async () => {
  const { root } = createTestRoot()
  const devices = {
    SelectedMicrophone: root.inputDevicesStore.oMicrophones,
    SelectedCamera: root.inputDevicesStore.oCameras,
    SelectedSpeaker: root.soundsStore.oSpeakers,
  }
  // Stored undefined means that nothing is written. A camera's 'default' is stored but not taken
  // back, unlike that of a speaker. A setting that names no device passes through unchanged, null
  // included.
  const cases: [UserSetting, value: unknown, stored: unknown, restored: unknown][] = [
    ['SelectedMicrophone', 'id of Desk', 'Desk', 'id of Desk'],
    ['SelectedMicrophone', 'unplugged', undefined, undefined],
    ['SelectedSpeaker', 'default', 'default', 'default'],
    ['SelectedSpeaker', null, undefined, undefined],
    ['SelectedCamera', 'default', 'default', undefined],
    ['DicomBridgeStoragePath', null, null, null],
  ]
  for (const [name, value, kept, restored] of cases) {
    expect(toStored(name, value, devices)).toBe(kept)
    expect(fromStored(name, kept, devices)).toBe(restored)
  }
  expect(fromStored('SelectedMicrophone', 'Gone', devices)).toBeUndefined()
  // For cameras it is enough that the label contains 'default'.
  expect(fromStored('SelectedCamera', 'my default camera', devices)).toBeUndefined()
})

// A region needs its country: choosing the region adds a missing country after it, and removing
// the country takes the region along. The city stands alone, and removing a region leaves the
// country.
it.each([
  [['city'], 'region', ['city', 'region', 'country']],
  [['country', 'city'], 'region', ['country', 'city', 'region']],
  [['country', 'region', 'city'], 'country', ['city']],
  [['country', 'region'], 'region', ['country']],
])('favourite filters %j with %s toggled', (filters, filter, result) => {
  expect(toggleFilter(filters, filter)).toEqual(result)
})

describe('cameras, sound and what depends on the choice', () => {
  const camera = 'id of Webcam'

  it('asks a camera only for what it can do', async () => {
    const store = await openStore()
    const { inputDevicesStore } = store._root
    // The usual medium resolution is missing on purpose, and no frame rates are known.
    const capabilities = { resolutions: [CameraResolution.Low, CameraResolution.High], framerates: [] }
    Object.assign(inputDevicesStore, { oCamerasCapabilities: { [camera]: capabilities, default: capabilities } })
    const usual = { resolution: CameraResolution.Medium, framerate: CameraFramerate.F15 }
    store.setSelectedCamera('default')
    // Has no effect while 'default' is selected, as no particular camera is meant by it.
    store.updateCameraFramerate(CameraFramerate.F30)
    expect(store.cActiveCameraSettings).toEqual(usual)
    store.setSelectedCamera(camera)
    // Medium isn't offered, so low is taken and not high. The empty list of frame rates leaves the
    // usual one in place.
    expect(store.cActiveCameraSettings).toEqual({ ...usual, resolution: CameraResolution.Low })
    store.updateCameraFramerate(CameraFramerate.F30)
    const settings = store.oCamerasSettings
    store.updateCameraFramerate(CameraFramerate.F30)
    // Setting the same rate again keeps the very same object, so nothing would be stored anew.
    expect(store.oCamerasSettings).toBe(settings)
    // Only what the user chose is kept; the replaced resolution isn't written down as a choice.
    expect(settings).toEqual({ [camera]: { framerate: CameraFramerate.F30 } })

    Object.assign(inputDevicesStore, { oCameras: {} })
    store.setSelectedCamera(null)
    expect(store.cActiveVideoConstraints).toBeNull()
    runOn('phone')
    const phone = await openStore()
    // A phone picks its camera by the direction it faces, so it needs no device id.
    expect(phone.cActiveVideoConstraints).toMatchObject({ facingMode: { exact: 'user' } })
    expect(phone.cActiveVideoConstraints).not.toHaveProperty('deviceId')
  })

  it('is ready for a call with devices that are there', async () => {
    const store = await openStore()
    expect(store.areDevicesReadyForCom()).toBe(false)
    store.selectDefaultDevices()
    // The camera gets the id of a real device, whereas microphone and speaker may stay at
    // 'default'.
    expect(store).toMatchObject({
      oSelectedCamera: camera,
      oSelectedMicrophone: 'default',
      oSelectedSpeaker: 'default',
    })
    expect(store.areDevicesReadyForCom()).toBe(true)
    // A chosen id isn't enough: the device must be among those present.
    store.setSelectedCamera('unplugged')
    expect(store.areDevicesReadyForCom()).toBe(false)
  })

  it('forwards to nobody once the last receiver is gone', async () => {
    const store = await openStore()
    store.setDicomBridgeInboxManualForwardEnabled(true)
    // Empty ids don't count as receivers: one real id beside an empty one keeps forwarding on, two
    // empty ones switch it off.
    store.setDicomBridgeInboxManualForwardUserIds(['', '2'])
    expect(store.oDicomBridgeInboxManualForwardEnabled).toBe(true)
    store.setDicomBridgeInboxManualForwardUserIds(['', ''])
    expect(store.oDicomBridgeInboxManualForwardEnabled).toBe(false)
  })
})

describe('what the server has a say in', () => {
  // Its message 'no' is what the tests expect to find in the list of errors.
  const refusal: ApiResult<never> = { success: false, code: 422, errors: [{ message: 'no' }] }
  const success = { success: true, code: 200, data: {}, errors: [] } as unknown as ApiResult<never>

  it('puts the switches back when it refuses, and says why', async () => {
    const store = await openStore()
    vi.spyOn(RestApi, 'updateMyCommunicationWithConsent').mockResolvedValue(refusal)
    // Not awaited yet, so the next line sees the switch moved before the server has answered.
    const consent = store.userSetCommunicationWithConsent(false)
    expect(store.oCommunicationWithConsent).toBe(false)
    await consent
    expect(store.oCommunicationWithConsent).toBe(true)

    vi.spyOn(RestApi, 'update2FA').mockResolvedValue(refusal)
    const twoFactor = store.updateTwoFactorAuth(true)
    expect(store.oTwoFactorAuth).toBe(true)
    await twoFactor
    expect(store.oTwoFactorAuth).toBe(false)
    expect(errors).toEqual(['no', 'no'])
  })

  it('a second press of the two-factor switch while the first is on its way mails no second code', async () => {
    const store = await openStore()
    // The plain setter doesn't ask the server and just puts the switch in place.
    store.setTwoFactorAuth(true)
    // Calls made in an earlier test are cleared, because the number of calls is what counts here.
    const update = vi.spyOn(RestApi, 'update2FA').mockClear().mockResolvedValue(refusal)
    await Promise.all([store.updateTwoFactorAuth(false), store.updateTwoFactorAuth(false)])
    expect(update).toHaveBeenCalledTimes(1)
    // The block lasts only as long as the first request: after its answer a new press goes
    // through, even though that answer was a refusal.
    await store.updateTwoFactorAuth(false)
    expect(update).toHaveBeenCalledTimes(2)
  })

  it('switches two-factor sign-in off only with the right code', async () => {
    const store = await openStore()
    store.setTwoFactorAuth(true)
    const update = vi.spyOn(RestApi, 'update2FA').mockResolvedValue(refusal)
    await store.updateTwoFactorAuth(false)
    expect(store).toMatchObject({ oTwoFactorAuth: true, oShowTwoFactorAuthDisableModal: false })

    update.mockResolvedValue(success)
    // An accepted request only opens the dialog; two-factor sign-in stays on until the code is
    // confirmed.
    await store.updateTwoFactorAuth(false)
    expect(store).toMatchObject({ oTwoFactorAuth: true, oShowTwoFactorAuthDisableModal: true })
    const confirm = vi.spyOn(RestApi, 'confirmDisable2FA').mockResolvedValue(refusal)
    await Promise.all([store.confirmDisableTwoFactorAuth('111111'), store.confirmDisableTwoFactorAuth('111111')])
    expect(confirm).toHaveBeenCalledTimes(1)
    // After a wrong code the dialog stays open and is no longer busy, so another code can be
    // tried.
    expect(store).toMatchObject({ oShowTwoFactorAuthDisableModal: true, oTwoFactorAuthConfirmationBusy: false })
    confirm.mockResolvedValue(success)
    await store.confirmDisableTwoFactorAuth('123456')
    expect(store).toMatchObject({ oTwoFactorAuth: false, oShowTwoFactorAuthDisableModal: false })
  })

  it('accepts one document and repeats the other as it was accepted', async () => {
    const { root, settingsStore } = createTestRoot()
    const session = createTestSession(root)
    const { userSettingsStore: store } = session
    const update = vi.spyOn(RestApi, 'updateLegalAgreement').mockResolvedValue(success)
    // No documents are loaded yet, so there is nothing to accept and no request is sent.
    expect(await store.updateTermsAgreement(false)).toBe(false)

    const document = (id: string) => ({ id, url: 'https://example.org' })
    settingsStore.setTermsAndPolicies({ en: { term: document('5'), policy: document('7') } })
    // Without an accepted id there is nothing to compare with, so nobody is asked.
    expect(store.cShouldAcceptNewTerms).toBe(false)
    store.setTermsAndConditionsId('4')
    store.setPrivacyPolicyId('7')
    // Terms 4 differ from the current 5, while policy 7 is the current one.
    expect(store).toMatchObject({ cShouldAcceptNewTerms: true, cShouldAcceptNewPrivacyPolicy: false })

    // The policy id differs from the 7 set above, which shows which source the request uses.
    const attributes = { term_id: { value: '4' }, privacy_policy_id: { value: '6' } }
    session.oUserRemoteData = { attributes } as typeof session.oUserRemoteData
    expect(await store.updateTermsAgreement(true)).toBe(true)
    expect(await store.updateTermsAgreement(false)).toBe(true)
    // For the terms, the new 5 goes out with policy 6 from the server's data; for the policy, the
    // new 7 goes out with terms 4 from there. The server's data isn't renewed in between, hence 4
    // and not 5.
    expect(update.mock.calls.map(call => call.slice(0, 3))).toEqual([
      ['1', '5', '6'],
      ['1', '4', '7'],
    ])
    update.mockResolvedValue(refusal)
    expect(await store.updateTermsAgreement(true)).toBe(false)
    expect(errors).toEqual(['no'])
  })
})
