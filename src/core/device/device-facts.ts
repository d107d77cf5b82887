export enum Platform {
  Web = 'Web',
  Windows32 = 'Windows32',
  Windows64 = 'Windows64',
  LinuxAI = 'LinuxAI',
  LinuxDEB = 'LinuxDEB',
  Mac = 'Mac',
  Android = 'Android',
  Ios = 'Ios',
}

/** The order matters: a user agent's system name is searched for these words from first to last. */
export enum OsName {
  Windows = 'win',
  Mac = 'mac',
  Linux = 'linux',
  Android = 'android',
  Ios = 'ios',
  Unknown = 'unknown',
}

/** The order matters, as in `OsName`. */
export enum BrowserName {
  Chrome = 'chrome',
  Firefox = 'firefox',
  Safari = 'safari',
  Edge = 'edge',
  Brave = 'brave',
  Yandex = 'yandex',
  Opera = 'opera',
  Unknown = 'unknown',
}

export enum DeviceKind {
  Desktop = 'Desktop',
  Tablet = 'Tablet',
  Mobile = 'Mobile',
  Unknown = 'Unknown',
}

export enum DeviceType {
  Web = 'Web',
  Normal = 'Normal',
  AutoAssignedFavorite = 'AutoAssignedFavorite',
  UserAssignedFavorite = 'UserAssignedFavorite',
  ExchangeServer = 'ExchangeServer',
}

export enum NotificationStatus {
  AutoDisabled = 'AutoDisabled',
  ManualDisabled = 'ManualDisabled',
  AutoEnabled = 'AutoEnabled',
}

/** Numeric codes of the server's device records. */
type CodeTable<T extends string> = Readonly<Record<number, T | undefined>>

export const KIND_CODES: CodeTable<DeviceKind> = {
  1: DeviceKind.Desktop,
  2: DeviceKind.Tablet,
  3: DeviceKind.Mobile,
  10: DeviceKind.Unknown,
}

export const OS_CODES: CodeTable<OsName> = {
  1: OsName.Windows,
  2: OsName.Mac,
  3: OsName.Linux,
  4: OsName.Android,
  5: OsName.Ios,
  6: OsName.Unknown,
}

export const BROWSER_CODES: CodeTable<BrowserName> = {
  1: BrowserName.Chrome,
  2: BrowserName.Firefox,
  3: BrowserName.Safari,
  4: BrowserName.Edge,
  5: BrowserName.Brave,
  6: BrowserName.Unknown,
}

export const DEVICE_TYPE_CODES: CodeTable<DeviceType> = {
  1: DeviceType.ExchangeServer,
  2: DeviceType.UserAssignedFavorite,
  3: DeviceType.AutoAssignedFavorite,
}

export const NOTIFICATION_STATUS_CODES: CodeTable<NotificationStatus> = {
  1: NotificationStatus.AutoDisabled,
  2: NotificationStatus.ManualDisabled,
  10: NotificationStatus.AutoEnabled,
}

/** The server's code of a value, or null when it has none. */
export function codeOf<T extends string>(table: CodeTable<T>, value: T): number | null {
  const entry = Object.entries(table).find(([, name]) => name === value)
  return entry ? Number(entry[0]) : null
}

/** The oldest versions that can run the app; an empty text: no version can. */
export const MIN_BROWSER_VERSIONS: Readonly<Record<BrowserName, string>> = {
  [BrowserName.Chrome]: '103.0',
  [BrowserName.Safari]: '15.0',
  [BrowserName.Edge]: '103.0',
  [BrowserName.Firefox]: '123.0',
  [BrowserName.Opera]: '106.0',
  [BrowserName.Yandex]: '24.1',
  [BrowserName.Brave]: '122.0',
  [BrowserName.Unknown]: '',
}

/** Names in the icon set. */
export const OS_ICONS = {
  [OsName.Windows]: 'osWindows',
  [OsName.Mac]: 'osMac',
  [OsName.Linux]: 'osLinux',
  [OsName.Android]: 'osAndroid',
  [OsName.Ios]: 'osIos',
} as const satisfies Record<Exclude<OsName, OsName.Unknown>, string>
