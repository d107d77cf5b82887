import type { MediaDevices } from '../media/input-devices-store'

export function getDeviceLabelById(devices: MediaDevices, id: string | null): string | null {
  return Object.values(devices).find(device => device.deviceId === id)?.label || null
}

/** As earlier versions stored a name with a colon: without the word before it, and all that follows. */
const getFormerLabel = (label: string) => label.replace(/ [^ :]*:.*$/, '')

export function getDeviceIdByLabel(devices: MediaDevices, label: string | null): string | null {
  const all = Object.values(devices)
  const found = all.find(device => device.label === label) ?? all.find(device => getFormerLabel(device.label) === label)
  return found?.deviceId || null
}
