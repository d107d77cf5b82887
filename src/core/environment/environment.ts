import { Capacitor } from '@capacitor/core'
import { BUILD_CONFIG, type BuildConfig } from './build-config'
import { type DesktopBridge, desktopBridge } from '../desktop/desktop-bridge'
import {
  BROWSER_CODES,
  BrowserName,
  codeOf,
  DeviceKind,
  KIND_CODES,
  MIN_BROWSER_VERSIONS,
  OS_CODES,
  OsName,
  Platform,
} from '../device/device-facts'
import { createNewDeviceId, getDeviceIdFromHaystack } from '../device/device-id'
import { readUserAgent, type UserAgent } from '../device/user-agent'
import { compareVersions } from './versions'

/** The app's own shells carry it in their user agent. */
const SUPPORTED_UA_MARKER = 'Quorl/1.0.0'

type ServerDeviceData = Readonly<{
  name: string
  kind: number | null
  os: number | null
  browserName: number | null
}>

export type EnvironmentSource = {
  userAgent: string
  bridge?: Pick<DesktopBridge, 'variables' | 'userName'>
  /** What the native bridge says: "web", "android" or "ios". */
  nativePlatform: string
  config: BuildConfig
  hostname: string
  isAudioSinkSupported: boolean
}

export type EnvironmentFacts = ReturnType<typeof readEnvironment>

export function capitalize(text?: string | null): string {
  return text ? text[0].toUpperCase() + text.slice(1) : ''
}

function findName<T extends string>(names: Record<string, T>, text: string | undefined, unknown: T): T {
  const lowerCased = text?.toLowerCase()
  return (lowerCased && Object.values(names).find(name => lowerCased.includes(name))) || unknown
}

function detectPlatform({ bridge, nativePlatform }: EnvironmentSource): Platform {
  if (bridge) return Object.values(Platform).find(name => name === bridge.variables.PLATFORM) ?? Platform.Web
  if (nativePlatform === 'android') return Platform.Android
  return nativePlatform === 'ios' ? Platform.Ios : Platform.Web
}

const DESKTOP_SYSTEMS: Partial<Record<Platform, OsName>> = {
  [Platform.Windows32]: OsName.Windows,
  [Platform.Windows64]: OsName.Windows,
  [Platform.LinuxAI]: OsName.Linux,
  [Platform.LinuxDEB]: OsName.Linux,
  [Platform.Mac]: OsName.Mac,
}

function detectOs(source: EnvironmentSource, userAgentOs?: string): OsName {
  if (source.bridge) return DESKTOP_SYSTEMS[detectPlatform(source)] ?? OsName.Unknown
  if (source.nativePlatform === 'android') return OsName.Android
  if (source.nativePlatform === 'ios') return OsName.Ios
  return findName(OsName, userAgentOs, OsName.Unknown)
}

function detectKind(deviceType: string): DeviceKind {
  if (deviceType === 'tablet') return DeviceKind.Tablet
  if (deviceType === 'mobile') return DeviceKind.Mobile
  return deviceType ? DeviceKind.Unknown : DeviceKind.Desktop
}

/** Everything the app knows about the device that it runs on. */
export function readEnvironment(source: EnvironmentSource, agent: UserAgent = readUserAgent(source.userAgent)) {
  const { userAgent, bridge, nativePlatform, config } = source
  const deviceType = agent.device.type ?? ''
  const brand = agent.device.vendor ?? ''
  const model = agent.device.model ?? ''
  const browserVersion = agent.browser.version ?? ''
  const kind = detectKind(deviceType)
  const platform = detectPlatform(source)
  const os = detectOs(source, agent.os.name)
  const browser =
    bridge || nativePlatform !== 'web'
      ? BrowserName.Unknown
      : findName(BrowserName, agent.browser.name, BrowserName.Unknown)
  const isWeb = platform === Platform.Web
  const isMobileApp = platform === Platform.Ios || platform === Platform.Android

  const name = [
    deviceType && `${capitalize(deviceType)} | `,
    bridge?.userName,
    isWeb && capitalize(browser),
    isMobileApp && brand && `${capitalize(brand)} `,
    isMobileApp && capitalize(model),
  ]
  const serverDeviceData: ServerDeviceData = {
    name: name.filter(Boolean).join(''),
    kind: codeOf(KIND_CODES, kind),
    os: codeOf(OS_CODES, os),
    browserName: isWeb ? codeOf(BROWSER_CODES, browser) : null,
  }

  return {
    envType: config.ENV,
    appVersion: config.VERSION,
    settingsFolderUrl: config.SETTINGS_FOLDER,
    apiUrl: config.API,
    socketUrl: config.SOCKET_IO_ENDPOINT,
    webAppUrl: config.WEB_URL,
    turnHostsQmails: config.TURN_MESSAGES_HOSTS.split(','),
    turnHostsCalls: config.TURN_CALLS_HOSTS.split(','),
    stunTurnPorts: config.STUN_TURN_PORTS.split(','),
    serviceContactsIds: config.SERVICE_CONTACTS.split(','),
    deviceType,
    kind,
    brand,
    model,
    platform,
    os,
    osVersion: agent.os.version ?? '',
    browser,
    browserVersion,
    osUsername: bridge?.userName ?? null,
    isSupportedBrowser:
      userAgent.includes(SUPPORTED_UA_MARKER) || compareVersions(browserVersion, MIN_BROWSER_VERSIONS[browser]) >= 0,
    isFirefox: browser === BrowserName.Firefox,
    isSafari: browser === BrowserName.Safari,
    isDesktopApp: !!bridge,
    isMobileApp,
    isApp: !!bridge || isMobileApp,
    isWeb,
    isIos: os === OsName.Ios,
    isIosApp: platform === Platform.Ios,
    isAndroidApp: platform === Platform.Android,
    isMobileOs: os === OsName.Ios || os === OsName.Android,
    isDev: source.hostname === 'localhost',
    isAudioSinkSupported: source.isAudioSinkSupported,
    serverDeviceData,
  }
}

let deviceId = ''

const source: EnvironmentSource = {
  userAgent: globalThis.navigator?.userAgent ?? '',
  bridge: desktopBridge(),
  nativePlatform: Capacitor.getPlatform(),
  config: BUILD_CONFIG,
  hostname: globalThis.location?.hostname ?? '',
  isAudioSinkSupported: 'setSinkId' in (globalThis.HTMLMediaElement?.prototype ?? {}),
}

/** Phones carry their maker and model in their name. The table of them is large, and only apps need it. */
async function nameDevice() {
  const { UAParser } = await import('ua-parser-js')
  Object.assign(Environment, readEnvironment(source, new UAParser(source.userAgent).getResult()))
}

async function setDeviceId(
  readHaystack: () => Promise<string | null | undefined>,
  saveHaystack: (haystack: string) => Promise<unknown>,
): Promise<void> {
  if (Environment.isWeb) {
    deviceId = crypto.randomUUID()
    return
  }
  if (Environment.isMobileApp) await nameDevice()
  let id = getDeviceIdFromHaystack((await readHaystack()) || '')
  if (!id) {
    const created = createNewDeviceId()
    id = created.deviceId
    // Unsaved, the id still serves this run; the next start makes another one.
    await saveHaystack(created.haystack).catch(error => console.error('Device id not saved', error))
  }
  deviceId = id
}

/** Facts about this device, read once at load. */
export const Environment = {
  ...readEnvironment(source),
  /** Empty until start-up has set it. */
  get deviceId(): string {
    return deviceId
  },
  setDeviceId,
  createNewDeviceId,
  getDeviceIdFromHaystack,
} as const
