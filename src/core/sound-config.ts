export enum SoundOutputType {
  /** The device's own choice. */
  Default = 'Default',
  Device = 'Device',
  AllDevices = 'AllDevices',
}

/** Where a sound is played. */
export type SoundConfig =
  { type: SoundOutputType.Default | SoundOutputType.AllDevices } | { type: SoundOutputType.Device; deviceId: string }
