import { expect, it } from 'vitest'
import { BrowserName, DeviceKind, OsName } from './device-facts'
import { getDeviceIcon } from './device-icons'

it.each([
  [DeviceKind.Desktop, OsName.Windows, BrowserName.Chrome, 'elComputerChrome'],
  [DeviceKind.Mobile, OsName.Ios, null, 'elMobileIos'],
  [DeviceKind.Unknown, OsName.Linux, null, 'elComputerLinux'],
  [DeviceKind.Desktop, OsName.Ios, null, 'elTabletIos'],
  [DeviceKind.Tablet, OsName.Android, BrowserName.Opera, 'elTabletUnknown'],
])('%s with %s and browser %s', (kind, os, browserName, icon) => {
  expect(getDeviceIcon({ kind, os, browserName })).toBe(icon)
})
