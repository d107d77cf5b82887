import { DEFAULT_MEDIA_DEVICE_ID } from 'src/core/media/sound-config'
import type { MediaDevices } from 'src/stores/media/input-devices-store'

/** The options of a list of devices; the system's own choice may stand before them. */
export function listDevices(devices: MediaDevices, hasDefault = false) {
  const options = Object.values(devices).map(({ deviceId, label }) => ({ value: deviceId, label }))
  if (hasDefault) options.unshift({ value: DEFAULT_MEDIA_DEVICE_ID, label: 'content.labels.default_media_device' })
  return options
}
