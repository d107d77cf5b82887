import { RestApi } from 'src/api/rest-api'
import { DeviceType } from 'src/core/device/device-facts'
import { changeDevice, chooseFavorite, type DevicesById } from './device-roles'

/** The steps in which somebody changes one of their devices. */
export enum DeviceAction {
  Rename = 'Rename',
  RemoveWarning = 'RemoveWarning',
  BlockWarning = 'BlockWarning',
  BlockConfirm = 'BlockConfirm',
  UnblockWarning = 'UnblockWarning',
  SyncInform = 'SyncInform',
  SyncConfirm = 'SyncConfirm',
  DisableSync = 'DisableSync',
  FavoriteConfirm = 'FavoriteConfirm',
}

export type DeviceActionRequest = { type: DeviceAction; deviceId: string }

type CodeStep = {
  /** The back end mails a code. */
  requestCode: typeof RestApi.requestDeviceBlock
  confirm: typeof RestApi.confirmDeviceBlock
  change(devices: DevicesById, deviceId: string): DevicesById
}

/** What is done only with a code that was mailed to the user. */
export const CODE_STEPS: Partial<Record<DeviceAction, CodeStep>> = {
  [DeviceAction.SyncConfirm]: {
    requestCode: RestApi.requestDeviceEnableSync,
    confirm: RestApi.confirmDeviceEnableSync,
    change: (devices, deviceId) => changeDevice(devices, deviceId, { isSyncEnabled: true }),
  },
  [DeviceAction.BlockConfirm]: {
    requestCode: RestApi.requestDeviceBlock,
    confirm: RestApi.confirmDeviceBlock,
    // A browser that starts again is another device: there is nothing left to unblock.
    change: (devices, deviceId) =>
      changeDevice(devices, deviceId, devices.get(deviceId)?.type === DeviceType.Web ? null : { isBlocked: true }),
  },
  [DeviceAction.FavoriteConfirm]: {
    requestCode: RestApi.requestDeviceFavorite,
    confirm: RestApi.confirmDeviceFavorite,
    change: chooseFavorite,
  },
}

/** Steps that only tell something first; confirming them leads on to the code. */
export const NEXT_STEPS: Partial<Record<DeviceAction, DeviceAction>> = {
  [DeviceAction.BlockWarning]: DeviceAction.BlockConfirm,
  [DeviceAction.SyncInform]: DeviceAction.SyncConfirm,
}
