/*
 * Checks findRoles and chooseFavorite on plain device records, without a store or a server. A
 * table names the device in use and expects who delivers for it and who gets copies; a separate
 * test lets the favourite change hands.
 */
import { expect, it } from 'vitest'
import { DeviceKind, DeviceType, NotificationStatus, OsName } from 'src/core/device/device-facts'
import type { Device } from 'src/storage/records'
import { chooseFavorite, findRoles } from './device-roles'

const { ExchangeServer, AutoAssignedFavorite, UserAssignedFavorite, Normal } = DeviceType

const device = (deviceId: string, type = Normal, isSyncEnabled = false): Device => ({
  deviceId,
  name: deviceId,
  notificationStatus: NotificationStatus.AutoEnabled,
  country: 'DE',
  city: '',
  kind: DeviceKind.Desktop,
  type,
  lastOnlineCheck: 0,
  isSyncEnabled,
  isBlocked: false,
  os: OsName.Linux,
  browserName: null,
})
const own = device('own')
const server = device('server', ExchangeServer)
const favorite = device('favorite', AutoAssignedFavorite)

// A row without `transmit` expects undefined, which the optional chaining below makes of a null
// transmitDevice. In the first three rows the favourite is listed before the server, yet the
// server delivers, as its type is looked for first.
it.each([
  { devices: [own, favorite, server], on: 'own', transmit: 'server', sync: ['favorite'] },
  { devices: [own, favorite, server], on: 'favorite', transmit: 'server', sync: [] },
  { devices: [own, favorite, server], on: 'server', transmits: true, sync: ['favorite'] },
  { devices: [own, favorite], on: 'own', transmit: 'favorite', sync: ['favorite'] },
  { devices: [own, favorite], on: 'favorite', transmits: true, sync: [] },
  { devices: [own, device('other')], on: 'own', sync: [] },
  { devices: [own, device('server', ExchangeServer, true)], on: 'own', transmit: 'server', sync: ['server'] },
  { devices: [favorite, server], on: 'unlisted', sync: [] },
])('on "$on" among $devices.length devices', ({ devices, on, transmit, transmits = false, sync }) => {
  const { transmitDevice, isTransmitter, syncDevices } = findRoles(devices, on)
  expect(transmitDevice?.deviceId).toBe(transmit)
  expect(isTransmitter).toBe(transmits)
  expect(syncDevices.map(({ deviceId }) => deviceId)).toEqual(sync)
})

it('there is one favourite at a time', () => {
  const devices = new Map([own, favorite, server].map(entry => [entry.deviceId, entry]))
  // Setting an existing key of a Map keeps its place, so the types come in the order own,
  // favorite, server.
  const types = [...chooseFavorite(devices, 'own').values()].map(({ type }) => type)
  expect(types).toEqual([UserAssignedFavorite, Normal, ExchangeServer])
})
