import { DeviceType } from 'src/core/device/device-facts'
import type { Device } from 'src/storage/records'

export const isFavorite = ({ type }: Device) =>
  type === DeviceType.UserAssignedFavorite || type === DeviceType.AutoAssignedFavorite

/** Who does what among a user's devices, seen from the one in use. */
export function findRoles(devices: readonly Device[], ownId: string) {
  const current = devices.find(({ deviceId }) => deviceId === ownId) ?? null
  /** Delivers for all the others. */
  const transmitter = devices.find(({ type }) => type === DeviceType.ExchangeServer) ?? devices.find(isFavorite) ?? null
  const isTransmitter = current !== null && current === transmitter
  return {
    current,
    isTransmitter,
    /** Delivers for this device; none when this device does it itself. */
    transmitDevice: current && !isTransmitter ? transmitter : null,
    /** Those that receive copies of what arrives here. */
    syncDevices: current
      ? devices.filter(
          device => device !== current && !device.isBlocked && (device.isSyncEnabled || isFavorite(device)),
        )
      : [],
  }
}

export type DeviceChanges = Partial<Omit<Device, 'deviceId'>>
export type DevicesById = ReadonlyMap<string, Device>

/** Null removes the device. */
export function changeDevice(devices: DevicesById, deviceId: string, changes: DeviceChanges | null): DevicesById {
  const device = devices.get(deviceId)
  if (!device) return devices
  const changed = new Map(devices)
  if (changes) changed.set(deviceId, { ...device, ...changes })
  else changed.delete(deviceId)
  return changed
}

/** The former favourite becomes a device like any other. */
export function chooseFavorite(devices: DevicesById, deviceId: string): DevicesById {
  let changed = devices
  for (const device of devices.values())
    if (isFavorite(device)) changed = changeDevice(changed, device.deviceId, { type: DeviceType.Normal })
  return changeDevice(changed, deviceId, { type: DeviceType.UserAssignedFavorite })
}

/** In the order in which they are listed. */
export enum DeviceGroup {
  Self = 'Self',
  Exchange = 'Exchange',
  Normal = 'Normal',
  Web = 'Web',
}

export function getGroup({ deviceId, type }: Device, ownId: string): DeviceGroup {
  if (deviceId === ownId) return DeviceGroup.Self
  if (type === DeviceType.ExchangeServer) return DeviceGroup.Exchange
  return type === DeviceType.Web ? DeviceGroup.Web : DeviceGroup.Normal
}
