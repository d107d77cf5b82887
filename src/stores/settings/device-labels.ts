import type { MediaDevices } from '../media/input-devices-store'

export function getDeviceLabelById(devices: MediaDevices, id: string | null): string | null {
  return Object.values(devices).find(device => device.deviceId === id)?.label || null
}

export function getDeviceIdByLabel(devices: MediaDevices, label: string | null): string | null {
  return Object.values(devices).find(device => device.label === label)?.deviceId || null
}
