/*
 * Drives the real store and the real page players against a fake `Audio` that writes down what
 * would be heard. Each test sets the speakers, asks for sounds, waits until the lazily imported
 * players have acted, and compares the log. The log and the settings are shared by the tests, but
 * only the log is reset between them.
 */
import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { type SoundConfig, SoundOutputType } from 'src/core/media/sound-config'
import type { RootStore } from '../root-store'
import { makeDevices, runOn } from '../settings/test-settings'
import { SoundName } from './sounds'
import { SoundsStore } from './sounds-store'

let played: string[] = []
class TestAudio {
  /**
   * Empty means the default output, as in a browser; `sink` turns it into a readable word for the
   * log.
   */
  sinkId = ''
  get sink() {
    return this.sinkId || 'default'
  }
  loop = false
  volume = 1
  constructor(readonly file: string) {}
  setAttribute() {}
  async setSinkId(id: string) {
    this.sinkId = id
  }
  async play() {
    // An entry reads like `id of A loop 0.4`: output, looping, volume at the moment of playing.
    played.push(`${this.sink}${this.loop ? ' loop' : ''} ${this.volume}`)
  }
  pause() {
    played.push(`${this.sink} stopped`)
  }
}

/**
 * Observable, so that changing the volume triggers the store's reaction. The last test leaves it
 * at 0.8, so a test added after it can't count on 0.4.
 */
const settings = observable({ oRingToneVolume: 0.4 })
async function createStore() {
  // Holds just what `getVolume` reads from the root.
  const root = { sessionsStore: { cActiveSession: { userSettingsStore: settings } } } as unknown as RootStore
  const store = new SoundsStore(root)
  await store.initialize()
  return store
}
/**
 * Nothing sounds before the import of the players has settled, so the log is complete only after
 * this.
 */
const rest = () => vi.dynamicImportSettled()
const all: SoundConfig = { type: SoundOutputType.AllDevices }

beforeEach(() => {
  runOn('browser')
  played = []
  vi.stubGlobal('Audio', TestAudio)
})
afterEach(() => vi.unstubAllGlobals())

// Columns: the config, the names of the speakers, the outputs expected. `MessageIn` neither loops
// nor counts as a ring, hence the plain volume 1.
it.each<[SoundConfig, string[], string[]]>([
  [all, ['A', 'B'], ['id of A', 'id of B']],
  [all, [], ['default']],
  [{ type: SoundOutputType.Device, deviceId: 'id of A' }, ['A', 'B'], ['id of A']],
  [{ type: SoundOutputType.Device, deviceId: 'unplugged' }, ['A'], ['default']],
  [{ type: SoundOutputType.Default }, ['A'], ['default']],
])('%j with the speakers %j sounds at %j', async (config, speakers, outputs) => {
  const store = await createStore()
  store.updateDevices(makeDevices(...speakers))
  store.playSound(SoundName.MessageIn, config)
  await rest()
  expect(played).toEqual(outputs.map(output => `${output} 1`))
})

it('a tone that was stopped before its output was ready stays silent', async () => {
  const store = await createStore()
  store.playSound(SoundName.TestSound, all)
  store.stopSound(SoundName.TestSound)
  await rest()
  // `stop()` pauses the element even though it never played, which gives the single entry.
  // `play()` then finds the sound unwanted and returns.
  expect(played).toEqual(['default stopped'])
})

it('a headset that is pulled out while it rings leaves the phone ringing', async () => {
  const store = await createStore()
  store.updateDevices(makeDevices('A', 'B'))
  store.playSound(SoundName.Ring, { type: SoundOutputType.Device, deviceId: 'id of A' })
  store.playSound(SoundName.HangUp, { type: SoundOutputType.Device, deviceId: 'id of A' })
  await rest()
  played = []
  store.updateDevices(makeDevices('B'))
  await rest()
  // Both stops come first because the new player waits for its output before it sounds. `HangUp`
  // plays once, so it isn't carried over to the default output.
  expect(played).toEqual(['id of A stopped', 'id of A stopped', `default loop ${settings.oRingToneVolume}`])
})

it('an output that is pulled out leaves the others ringing, at the chosen volume', async () => {
  const store = await createStore()
  store.updateDevices(makeDevices('A', 'B'))
  store.playSound(SoundName.Ring, all)
  await rest()
  store.updateDevices(makeDevices('B'))
  runInAction(() => (settings.oRingToneVolume = 0.8))
  store.playSound(SoundName.Ring, all)
  store.playSound(SoundName.HangUp, all)
  await rest()
  // No `default` entry here: `B` was still looping when `A` went away.
  const rung = ['id of A loop 0.4', 'id of B loop 0.4', 'id of A stopped']
  expect(played).toEqual([...rung, 'id of B loop 0.8', 'id of B 1'])
})
