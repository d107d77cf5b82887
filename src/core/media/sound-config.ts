export enum SoundOutputType {
  /** The device's own choice. */
  Default = 'Default',
  Device = 'Device',
  AllDevices = 'AllDevices',
}

/** Where a sound is played. */
export type SoundConfig =
  { type: SoundOutputType.Default | SoundOutputType.AllDevices } | { type: SoundOutputType.Device; deviceId: string }

/** The one that the system has chosen. */
export const DEFAULT_MEDIA_DEVICE_ID = 'default'

/** From silence to full, until somebody chooses. */
export const DEFAULT_RINGTONE_VOLUME = 0.6
