/*
 * Runs one table of devices through both functions of the menu: the entries offered, and the
 * warning before removal.
 */
import { expect, it } from 'vitest'
import { DeviceType } from 'src/core/device/device-facts'
import type { Device } from 'src/storage/records'
import { DeviceAction } from 'src/stores/devices/device-actions'
import { describeStep, listDeviceActions } from './device-menu'

const { Normal, Web, AutoAssignedFavorite } = DeviceType

// Each case holds the device's facts, the expected button keys in menu order, and the key of the
// warning.
it.each([
  [{ type: Normal }, 'rename activate_sync set_as_favorite block delete', 'remove_device_confirm'],
  [
    { type: Normal, isSyncEnabled: true },
    'rename deactivate_sync set_as_favorite block delete',
    'remove_device_confirm',
  ],
  [{ type: Normal, isBlocked: true }, 'rename unblock delete', 'remove_blocked_device_confirm'],
  [{ type: AutoAssignedFavorite }, 'rename block delete', 'assign_favorite_to_remove'],
  [{ type: Web }, 'activate_sync delete', 'remove_device_confirm'],
])('offers for %o: %s', (facts, actions, warning) => {
  const device = facts as Device
  const texts = listDeviceActions(device).map(({ text }) => text.replace('buttons.', ''))
  expect(texts.join(' ')).toBe(actions)
  // `toEqual` takes an `undefined` property for a missing one, which is what `describeStep`
  // returns for steps that aren't refused; `false` would fail.
  const refused = warning === 'assign_favorite_to_remove' || undefined
  expect(describeStep(DeviceAction.RemoveWarning, device)).toEqual({ text: `modal.${warning}`, refused })
})
