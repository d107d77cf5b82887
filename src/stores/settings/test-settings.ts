/*
 * Builds the surroundings in which the settings stores run under test. `runOn` picks the platform
 * and comes first, because stores read it while they are constructed; `createTestRoot` then makes
 * a root with a real settings store, and `createTestSession` adds a user's settings to it. The
 * functions returned with the root play the server's messages and the change of the active
 * session.
 */
import { observable, runInAction } from 'mobx'
import type { NewsSubscription } from 'src/api/signals'
import { type EnvironmentFacts, Environment } from 'src/core/environment/environment'
import { ThemeStore } from 'src/core/theme/theme-store'
import { createMemorySettings } from 'src/storage/memory-settings'
import type { PrivateSQL } from 'src/storage/private-sql'
import { PublicSQL } from 'src/storage/public-sql'
import type { MediaDevices } from '../media/input-devices-store'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { SettingsStore } from './settings-store'
import { UserSettingsStore } from './user-settings-store'

/**
 * `runOn` lays these over its own defaults, and the facts given by a test over both.
 */
const DEVICES = {
  browser: { isWeb: true, isApp: false, isMobileApp: false, isMobileOs: false },
  shell: { isWeb: false, isApp: true, isMobileApp: false, isMobileOs: false },
  phone: { isWeb: false, isApp: true, isMobileApp: true, isMobileOs: true },
}

/** The facts are read once at load; tests of several platforms in one process exchange them. */
export const runOn = (device: keyof typeof DEVICES, facts: Partial<EnvironmentFacts> = {}) =>
  void Object.assign(Environment, { isAndroidApp: false, isAudioSinkSupported: true }, DEVICES[device], facts)

/**
 * Ids derive from labels, so tests can write them down: 'Desk' gives the key and id 'id of Desk'.
 * Cameras get the type 'audioinput' too.
 */
export const makeDevices = (...labels: string[]): MediaDevices =>
  Object.fromEntries(
    labels.map(label => [`id of ${label}`, { deviceId: `id of ${label}`, label, type: 'audioinput' as const }]),
  )

/** What the settings ask of the root: everything that they touch is real, the rest is absent. */
export function createTestRoot(publicDb = new PublicSQL(createMemorySettings('service'))) {
  const subscriptions: NewsSubscription[] = []
  const sessions = observable(
    { oSessions: new Map<string, SessionStore>(), cActiveSession: null as SessionStore | null },
    undefined,
    { deep: false },
  )
  // The maps are observed by reference, so a test that plugs or unplugs devices has to replace the
  // whole map.
  const root = {
    publicDb,
    desktopApi: null,
    rtcWarmUp: true,
    themeStore: new ThemeStore(),
    sessionsStore: sessions,
    socketApi: { subscribe: (added: NewsSubscription[]) => subscriptions.push(...added), unsubscribe: () => {} },
    inputDevicesStore: observable(
      { oCameras: makeDevices('Webcam'), oMicrophones: makeDevices('Headset', 'Desk'), oCamerasCapabilities: {} },
      undefined,
      { deep: false },
    ),
    soundsStore: observable({ oSpeakers: makeDevices('Headset') }, undefined, { deep: false }),
  } as unknown as RootStore
  // The store reads the root in its constructor, and the root names the store: one of the two has
  // to be completed afterwards.
  const settingsStore = new SettingsStore(root)
  Object.assign(root, { settingsStore })
  // Hands the payload at once to each subscriber of this type, without a socket.
  const receive = (type: string, payload: object) =>
    subscriptions
      .filter(subscription => subscription.type === type)
      .forEach(({ callback }) => callback(payload as never))
  const activate = (session: object | null) =>
    runInAction(() => void (sessions.cActiveSession = session as SessionStore | null))
  return { root, settingsStore, activate, receive }
}

/**
 * Nothing is stored in it, and writes succeed without effect.
 */
const emptyDatabase = () =>
  ({ Setting: { read: { all: async () => new Map() }, createUpdate: async () => {} } }) as unknown as PrivateSQL

/** A session with nothing but its settings. */
export function createTestSession(root: RootStore, db = emptyDatabase()) {
  const session = {
    _root: root,
    db,
    userId: '1',
    cPrivateRestData: { type: 'Private', locale: 'en' },
    oUserRemoteData: null,
    updateUserData: async () => true,
  } as unknown as SessionStore
  // Needs the session to exist first, and is then added to that same object.
  const userSettingsStore = new UserSettingsStore(session)
  return Object.assign(session as { -readonly [K in keyof SessionStore]: SessionStore[K] }, { userSettingsStore })
}
