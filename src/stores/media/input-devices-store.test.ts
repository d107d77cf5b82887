/*
 * Runs the store of devices against a stubbed browser and settings kept in memory. The tests cover
 * listings that overlap or fail, capabilities that are remembered, a recording with its own
 * choice, and a phone's camera across languages. The settings database is shared by all of them,
 * while createStore gives a store that knows nothing yet: that is how a new start is played.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { i18n } from 'src/core/language/i18n'
import { CAMERA_FACINGS } from 'src/core/media/media-enums'
import { createMemorySettings } from 'src/storage/memory-settings'
import { PublicSQL } from 'src/storage/public-sql'
import type { RootStore } from '../root-store'
import { runOn } from '../settings/test-settings'
import { fromStored, toStored } from '../settings/user-settings-storage'
import { InputDevicesStore } from './input-devices-store'
import { LocalInputDevicesStore } from './local-input-devices-store'

const enumerateDevices = vi.fn<() => Promise<object[]>>()
const updateDevices = vi.fn()
const publicDb = new PublicSQL(createMemorySettings('service'))
const createStore = () => new InputDevicesStore({ publicDb, soundsStore: { updateDevices } } as unknown as RootStore)
/**
 * The part in parentheses is expected to be gone from the list: 'new (046d:0825)' becomes 'new'.
 */
const camera = (id: string) => [{ kind: 'videoinput', deviceId: id, label: `${id} (046d:0825)` }]

beforeEach(() => {
  runOn('browser')
  vi.stubGlobal('navigator', { mediaDevices: { enumerateDevices } })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.resetAllMocks()
})

it('asked again while it lists the devices, it lists them once more and tells only the last answer', async () => {
  let answer!: (devices: object[]) => void
  // The first listing stays open until the test answers it; those after it answer at once.
  enumerateDevices.mockReturnValueOnce(new Promise(done => (answer = done))).mockResolvedValue(camera('new'))
  const store = createStore()
  const listed = store.getDevices()
  // Both return without waiting, as the store is busy, and leave only the wish for another round.
  await Promise.all([store.getDevices(), store.getDevices()])
  expect(store.oCameras).toEqual({})
  answer(camera('old'))
  await listed
  // Three requests make two listings, because the two that came in meanwhile share one new round.
  // The answer 'old' is dropped and reaches neither the cameras nor the sounds store.
  expect(enumerateDevices).toHaveBeenCalledTimes(2)
  expect(updateDevices).toHaveBeenCalledTimes(1)
  expect(store.oCameras).toEqual({ new: { deviceId: 'new', label: 'new', type: 'videoinput' } })
})

it('lists again after it has failed', async () => {
  const store = createStore()
  enumerateDevices.mockRejectedValueOnce(new Error('busy')).mockResolvedValue(camera('one'))
  // The error reaches the caller, but the store must not stay busy: the next call would then
  // return without listing anything.
  await expect(store.getDevices()).rejects.toThrow('busy')
  await store.getDevices()
  expect(Object.keys(store.oCameras)).toEqual(['one'])
})

it('keeps what a camera can do for the next start, and writes only what is new', async () => {
  const write = vi.spyOn(publicDb.Setting, 'createUpdate')
  const track = (width: number) =>
    ({ getCapabilities: () => ({ width: { max: width }, height: { max: 1080 } }) }) as unknown as MediaStreamTrack
  const store = createStore()
  // The first 1280 is new and written, the second changes nothing, and 1920 adds High and is
  // written again: two writes.
  for (const width of [1280, 1280, 1920]) await store.testCameraCapabilitiesByTrack('desk', track(width))
  // A track that can't tell its capabilities leaves no entry and causes no write.
  await store.testCameraCapabilitiesByTrack('old browser', {} as MediaStreamTrack)
  expect(write).toHaveBeenCalledTimes(2)
  const next = createStore()
  await next.getCachedCamerasCapabilities()
  // The framerates are empty because the track has told no rate, which counts as 0.
  expect(next.oCamerasCapabilities).toEqual({ desk: { resolutions: ['Low', 'Medium', 'High'], framerates: [] } })
})

it('a recording chooses its devices for itself', async () => {
  enumerateDevices.mockResolvedValue([...camera('one'), ...camera('two')])
  const inputDevicesStore = createStore()
  await inputDevicesStore.getDevices()
  const settings = { oSelectedMicrophone: 'default', oSelectedCamera: 'two', oCamerasSettings: {} }
  const root = { inputDevicesStore } as unknown as RootStore
  const choice = new LocalInputDevicesStore(root, { userSettingsStore: settings } as never)
  choice.updateCameraResolution('Low' as never)
  // The session's 'default' names no device, so any microphone will do.
  expect(choice.cActiveAudioConstraints).toBe(true)
  expect(choice.cActiveVideoConstraints).toMatchObject({ deviceId: { exact: 'two' }, width: { ideal: 640 } })
  // The new resolution has stayed with the recording, though it began with this same object.
  expect(settings.oCamerasSettings).toEqual({})
  const portrait = new LocalInputDevicesStore(root)
  // Without a session no camera is chosen: the first of the list is taken, with the default
  // resolution.
  expect(portrait.cActiveVideoConstraints).toMatchObject({ deviceId: { exact: 'one' }, width: { ideal: 1280 } })
})

it('the camera that somebody has chosen on a phone outlives a change of the language', async () => {
  runOn('phone')
  const label = CAMERA_FACINGS.environment.label
  const listIn = async (language: string, name: string) => {
    // The label is a key with dots, and its third part is the name of the text under labels.
    i18n.setTexts(language, { content: { labels: { [label.split('.')[2]]: name } } })
    i18n.changeLanguage(language)
    const store = createStore()
    await store.getDevices()
    return { SelectedCamera: store.oCameras, SelectedMicrophone: {}, SelectedSpeaker: {} }
  }
  // Stored with the German list and read with the English one. It is found again because the
  // listed label is the key of the text, which is the same in both.
  const stored = toStored('SelectedCamera', 'environment', await listIn('de', 'Hintere Kamera'))
  expect(fromStored('SelectedCamera', stored, await listIn('en', 'Back camera'))).toBe('environment')
})
