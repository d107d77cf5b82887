/*
 * Answers the calls about an account's devices: listing, adding, changing, blocking and removing
 * them. A handler looks the device up under the caller's own account, refuses what isn't allowed,
 * changes the list and then tells the account's sessions. Steps that need a mailed code come in
 * pairs: a request sends the code for one purpose, and the confirmation spends it. The code is
 * spent after the other checks, so that a refused attempt doesn't cost the user a code.
 */
import { COUNTRIES } from 'src/core/places/places'
import type { Account } from '../accounts'
import { type Device, isFavorite } from '../devices'
import { refuse } from '../refusal'
import type { Services } from '../services'
import { defineHandlers, SUCCESS } from './handler'
import { sendCode, spendCode } from './mailed-codes'

function nameCountry(country: unknown): string {
  // A country that is unknown or not set gives an empty text; a place with an empty name falls
  // back to its native one.
  const place = COUNTRIES.find(({ code }) => code === country)
  return place?.name || (place?.native_name ?? '')
}

/** No service here knows where a device is: it is shown where its user lives. */
const getDeviceRecord = (device: Device, { details: { fields } }: Account) => ({
  device_id: device.deviceId,
  name: device.name,
  notification_status: device.notificationStatus,
  country: nameCountry(fields.country),
  city: fields.city ?? '',
  kind: device.kind,
  device_type: device.type,
  browser_name: device.browserName,
  last_online_check: device.lastOnlineCheck,
  is_sync_enabled: device.isSyncEnabled,
  is_blocked: device.isBlocked,
  os: device.os,
})

/**
 * Searches the given account only, so the id of somebody else's device is refused like one that
 * doesn't exist.
 */
function findDevice({ devices }: Services, { id }: Account, deviceId: string): Device {
  return devices.find(id, deviceId) ?? refuse('This device is no longer in the list.')
}

export const deviceHandlers = defineHandlers({
  'GET devices': ({ account }, { devices }) => ({
    data: devices.list(account.id).map(device => getDeviceRecord(device, account)),
  }),

  'POST devices': ({ account, session, body }, services) => {
    // The id in the body must be that of the session, or a client could enter a device it isn't
    // running on.
    if (body.device.device_id !== session.deviceId) refuse('Only the device in use can be added.')
    registerDevice(services, account, body.device)
    return SUCCESS
  },

  'POST devices/create_browser': ({ account, session, body }, services) => {
    if (body.device.device_id !== session.deviceId) refuse('Only the device in use can be added.')
    return { data: { device: getDeviceRecord(registerDevice(services, account, body.device), account) } }
  },

  'DELETE devices': ({ account, query }, services) => {
    const device = findDevice(services, account, query.device_id)
    // The favourite can't simply vanish: another device has to take its place before this one may
    // go.
    if (isFavorite(device)) refuse('modal.assign_favorite_to_remove')
    services.devices.remove(account.id, device.deviceId)
    // Taking the device off the list is one step, ending what still runs on it another; both come
    // before the other sessions are told.
    services.endDevice(account.id, device.deviceId)
    services.tellDevicesChanged(account.id)
    return SUCCESS
  },

  'PUT devices/last_online_check': ({ account, body }, services) =>
    changeDevice(services, account, body.device_id, { lastOnlineCheck: services.now() }),
  'PUT devices/update_notification_status': ({ account, body }, services) =>
    changeDevice(services, account, body.device_id, { notificationStatus: body.status }),
  'PUT devices/rename_device': ({ account, body }, services) =>
    changeDevice(services, account, body.device_id, { name: body.name }),
  'PUT devices/sync_disable': ({ account, body }, services) =>
    changeDevice(services, account, body.device_id, { isSyncEnabled: false }),
  'PUT devices/unblock': ({ account, body }, services) =>
    changeDevice(services, account, body.device_id, { isBlocked: false }),

  'POST devices/request_sync_enable': ({ account }, services) => sendCode(services, account, 'sync'),
  'POST devices/request_block': ({ account }, services) => sendCode(services, account, 'block'),
  'POST devices/request_favorite': ({ account }, services) => sendCode(services, account, 'favorite'),

  'PUT devices/confirm_sync_enable': ({ account, body }, services) => {
    // changeDevice looks the device up too, but only after the code is spent. This earlier look
    // keeps the code usable when the device is gone.
    findDevice(services, account, body.device_id)
    spendCode(services, account, 'sync', body.code)
    return changeDevice(services, account, body.device_id, { isSyncEnabled: true })
  },

  'PUT devices/confirm_block': ({ account, body }, services) => {
    const device = findDevice(services, account, body.device_id)
    const { deviceId, browserName } = device
    // Checked before the code is spent, so the user can choose another favourite and still use the
    // same code.
    if (isFavorite(device)) refuse('modal.assign_favorite_to_block')
    spendCode(services, account, 'block', body.code)
    // A browser that starts again is another device: there is nothing left to unblock.
    if (browserName === null) services.devices.change(account.id, deviceId, { isBlocked: true, isSyncEnabled: false })
    else services.devices.remove(account.id, deviceId)
    // Needed in both cases: whether the device was kept as blocked or removed, its session must
    // not go on.
    services.endDevice(account.id, deviceId)
    services.tellDevicesChanged(account.id)
    return SUCCESS
  },

  'PUT devices/confirm_favorite': ({ account, body }, services) => {
    const { deviceId, browserName, isBlocked } = findDevice(services, account, body.device_id)
    // Browsers are left out because they don't last as devices, and a blocked device couldn't be
    // used to begin with.
    if (browserName !== null || isBlocked) refuse('This device cannot be the favourite device.')
    spendCode(services, account, 'favorite', body.code)
    // The former favourite loses its place in the same step, so two devices change and one notice
    // covers both.
    services.devices.choose(account.id, deviceId)
    services.tellDevicesChanged(account.id)
    return SUCCESS
  },
})

function changeDevice(services: Services, account: Account, deviceId: string, changes: Partial<Device>) {
  // The result isn't needed; the call is there to refuse an unknown device before anything is
  // changed or told.
  findDevice(services, account, deviceId)
  services.devices.change(account.id, deviceId, changes)
  services.tellDevicesChanged(account.id)
  return SUCCESS
}

/** Adds the device a session belongs to, as long as the account has a place for it. */
export function registerDevice(
  services: Services,
  account: Account,
  descriptor: Parameters<Services['devices']['register']>[1],
) {
  const { devices } = services
  // Must be read before register, after which the device would be found in any case and no longer
  // count as new.
  const known = devices.find(account.id, descriptor.device_id)
  if (known?.isBlocked) refuse('flash.errors.device_blocked')
  // Only a new device needs a place. With maxDevices at 3 and three devices listed, a fourth is
  // refused, while any of the three can register again.
  if (!known && !devices.hasRoom(account.id, account.details.maxDevices)) refuse('Please remove another device first.')
  const device = devices.register(account.id, descriptor)
  // A known device that registers again doesn't make the list longer, so the other sessions aren't
  // disturbed.
  if (!known) services.tellDevicesChanged(account.id)
  return device
}
