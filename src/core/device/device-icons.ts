import { BrowserName, DeviceKind, OsName } from './device-facts'

type Kind = Exclude<DeviceKind, DeviceKind.Unknown>

/** A device by what it is and what runs on it. */
export const DEVICE_ICONS = {
  browser: {
    [DeviceKind.Mobile]: {
      [BrowserName.Brave]: 'elMobileBrave',
      [BrowserName.Chrome]: 'elMobileChrome',
      [BrowserName.Edge]: 'elMobileEdge',
      [BrowserName.Firefox]: 'elMobileFirefox',
      [BrowserName.Safari]: 'elMobileSafari',
      [BrowserName.Unknown]: 'elMobileUnknown',
    },
    [DeviceKind.Tablet]: {
      [BrowserName.Brave]: 'elTabletBrave',
      [BrowserName.Chrome]: 'elTabletChrome',
      [BrowserName.Edge]: 'elTabletEdge',
      [BrowserName.Firefox]: 'elTabletFirefox',
      [BrowserName.Safari]: 'elTabletSafari',
      [BrowserName.Unknown]: 'elTabletUnknown',
    },
    [DeviceKind.Desktop]: {
      [BrowserName.Brave]: 'elComputerBrave',
      [BrowserName.Chrome]: 'elComputerChrome',
      [BrowserName.Edge]: 'elComputerEdge',
      [BrowserName.Firefox]: 'elComputerFirefox',
      [BrowserName.Safari]: 'elComputerSafari',
      [BrowserName.Unknown]: 'elComputerUnknown',
    },
  },
  os: {
    [DeviceKind.Mobile]: {
      [OsName.Android]: 'elMobileAndroid',
      [OsName.Ios]: 'elMobileIos',
      [OsName.Mac]: 'elMobileIos',
      [OsName.Linux]: 'elMobileLinux',
      [OsName.Windows]: 'elMobileWindows',
      [OsName.Unknown]: 'elMobileUnknown',
    },
    [DeviceKind.Tablet]: {
      [OsName.Android]: 'elTabletAndroid',
      [OsName.Ios]: 'elTabletIos',
      [OsName.Mac]: 'elTabletIos',
      [OsName.Linux]: 'elTabletLinux',
      [OsName.Windows]: 'elTabletWindows',
      [OsName.Unknown]: 'elTabletUnknown',
    },
    [DeviceKind.Desktop]: {
      [OsName.Android]: 'elComputerAndroid',
      // A tablet that says it is a computer.
      [OsName.Ios]: 'elTabletIos',
      [OsName.Mac]: 'elComputerMac',
      [OsName.Linux]: 'elComputerLinux',
      [OsName.Windows]: 'elComputerWindows',
      [OsName.Unknown]: 'elComputerUnknown',
    },
  },
} as const satisfies { browser: Record<Kind, object>; os: Record<Kind, Record<OsName, string>> }

type DeviceFacts = { kind: DeviceKind; os: OsName; browserName: BrowserName | null }

export function getDeviceIcon({ kind, os, browserName }: DeviceFacts) {
  const known = kind === DeviceKind.Unknown ? DeviceKind.Desktop : kind
  if (!browserName) return DEVICE_ICONS.os[known][os]
  const icons = DEVICE_ICONS.browser[known]
  return browserName in icons ? icons[browserName as keyof typeof icons] : icons[BrowserName.Unknown]
}
