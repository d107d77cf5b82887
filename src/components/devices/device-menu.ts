/*
 * Decides what the menu of a device offers and which question a chosen step puts. `DevicesList`
 * turns the entries into buttons and hands their `type` to the store; `DeviceActionModal` passes
 * the pending type to `describeStep`. Both functions depend on their arguments alone.
 */
import { DeviceType } from 'src/core/device/device-facts'
import type { TextKey } from 'src/core/language/i18n'
import type { Device } from 'src/storage/records'
import { DeviceAction } from 'src/stores/devices/device-actions'
import { isFavorite } from 'src/stores/devices/device-roles'
import type { IconName } from '../UI/Icon/Icon'

type MenuItem = { text: TextKey; icon: IconName; type: DeviceAction }

/** What can be done with one of the user's devices. */
export function listDeviceActions(device: Device): MenuItem[] {
  const isApp = device.type !== DeviceType.Web
  // Favorites and blocked devices get neither the sync entry nor the one for becoming the
  // favorite.
  const canServe = !isFavorite(device) && !device.isBlocked
  // Entries that don't apply become `false` and are filtered out at the end. A web device with
  // sync off keeps two: `activate_sync` and `delete`.
  const items: (MenuItem | false)[] = [
    isApp && { text: 'buttons.rename', icon: 'edit', type: DeviceAction.Rename },
    canServe &&
      (device.isSyncEnabled
        ? { text: 'buttons.deactivate_sync', icon: 'syncDevice', type: DeviceAction.DisableSync }
        : { text: 'buttons.activate_sync', icon: 'syncDevice', type: DeviceAction.SyncConfirm }),
    isApp && canServe && { text: 'buttons.set_as_favorite', icon: 'star', type: DeviceAction.FavoriteConfirm },
    isApp &&
      (device.isBlocked
        ? { text: 'buttons.unblock', icon: 'blocked', type: DeviceAction.UnblockWarning }
        : { text: 'buttons.block', icon: 'blocked', type: DeviceAction.BlockWarning }),
    { text: 'buttons.delete', icon: 'trashcan', type: DeviceAction.RemoveWarning },
  ]
  return items.filter(item => item !== false)
}

/** What a step tells before it is confirmed; `refused` says that it can't be. */
export function describeStep(type: DeviceAction, device?: Device): { text: TextKey; refused?: boolean } | null {
  // An unknown device counts as no favorite, so its step isn't refused.
  const isChosen = device !== undefined && isFavorite(device)
  switch (type) {
    // The menu offers deletion for a favorite too; the refusal comes here, and before the check
    // for a blocked device.
    case DeviceAction.RemoveWarning:
      if (isChosen) return { text: 'modal.assign_favorite_to_remove', refused: true }
      return { text: device?.isBlocked ? 'modal.remove_blocked_device_confirm' : 'modal.remove_device_confirm' }
    case DeviceAction.BlockWarning:
      return isChosen
        ? { text: 'modal.assign_favorite_to_block', refused: true }
        : { text: 'modal.block_device_confirm' }
    case DeviceAction.UnblockWarning:
      return { text: 'modal.unblock_device_confirm' }
    case DeviceAction.SyncInform:
      return { text: 'content.descriptions.sync_with_favorite' }
    default:
      return null
  }
}
