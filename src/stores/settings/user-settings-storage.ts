import { reaction, runInAction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { Environment } from 'src/core/environment/environment'
import { DEFAULT_MEDIA_DEVICE_ID } from 'src/core/media/sound-config'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { MediaDevices } from '../media/input-devices-store'
import { getDeviceIdByLabel, getDeviceLabelById } from './device-labels'
import type { UserSettingsFieldsStore } from './user-setting-fields'
import {
  type DeviceSetting,
  isValidUserSetting,
  type SettingBinding,
  USER_SETTINGS_BINDINGS,
  type UserSetting,
  WEB_USER_SETTINGS_BINDINGS,
} from './user-settings'

/** The devices that are there now, for each setting that names one. */
type KnownDevices = () => Record<DeviceSetting, MediaDevices>

type Storage = {
  bindings: readonly SettingBinding[]
  /** Setting ids with their values; one that was never stored or can't be read is missing. */
  read(): Promise<ReadonlyMap<string, unknown>>
  write(settingId: string, value: unknown): Promise<void>
}

function readWebValue(key: string): unknown {
  try {
    return JSON.parse(localStorage.getItem(key) ?? '{}')?.value
  } catch {
    return undefined
  }
}

const webStorage: Storage = {
  bindings: WEB_USER_SETTINGS_BINDINGS,
  read: async () => new Map(WEB_USER_SETTINGS_BINDINGS.map(({ settingId }) => [settingId, readWebValue(settingId)])),
  write: async (settingId, value) => localStorage.setItem(settingId, JSON.stringify({ value })),
}

const databaseStorage = (db: PrivateSQL): Storage => ({
  bindings: USER_SETTINGS_BINDINGS,
  read: () => db.Setting.read.all(),
  write: (settingId, value) => db.Setting.createUpdate(settingId, value),
})

const isDeviceSetting = (name: UserSetting, devices: object): name is DeviceSetting => name in devices

/** The value to set for a stored one, or undefined to leave the default. */
export function fromStored(name: UserSetting, value: unknown, devices: Record<DeviceSetting, MediaDevices>): unknown {
  if (!isDeviceSetting(name, devices)) return isValidUserSetting(name, value) ? value : undefined
  if (typeof value !== 'string') return undefined
  if (name === 'SelectedCamera' && value.includes(DEFAULT_MEDIA_DEVICE_ID)) return undefined
  if (value === DEFAULT_MEDIA_DEVICE_ID) return value
  return getDeviceIdByLabel(devices[name], value) ?? undefined
}

/** The value to store, or undefined to keep what is stored. */
export function toStored(name: UserSetting, value: unknown, devices: Record<DeviceSetting, MediaDevices>): unknown {
  if (!isDeviceSetting(name, devices) || value === DEFAULT_MEDIA_DEVICE_ID) return value
  return getDeviceLabelById(devices[name], value as string | null) ?? undefined
}

/** Brings a user's settings back at the start, and stores each change from then on. */
export class UserSettingsStorage {
  private readonly storage: Storage
  /** A full disk fails each setting: it is told once. */
  private failed = false

  constructor(
    private readonly store: UserSettingsFieldsStore,
    private readonly devices: KnownDevices,
    db: PrivateSQL,
  ) {
    this.storage = Environment.isWeb ? webStorage : databaseStorage(db)
  }

  async load() {
    const values = await this.storage.read()
    const devices = this.devices()
    runInAction(() => {
      for (const { settingId, name } of this.storage.bindings) {
        const value = fromStored(name, values.get(settingId), devices)
        if (value !== undefined) (this.store[`set${name}`] as (value: unknown) => void)(value)
      }
    })
  }

  /** One reaction for each setting; all silent until the stored values are loaded. */
  keepChanges(): (() => void)[] {
    return this.storage.bindings.map(({ settingId, name }) =>
      reaction(
        () => this.store[`o${name}`] as unknown,
        current => {
          if (!this.store.oInitialized) return
          const value = toStored(name, current, this.devices())
          if (value !== undefined) void this.write(settingId, value)
        },
      ),
    )
  }

  private async write(settingId: string, value: unknown) {
    try {
      await this.storage.write(settingId, value)
      this.failed = false
    } catch (error) {
      console.error('User settings:', error)
      if (!this.failed && !this.store.destroyed) BaseStore.emitError({ message: 'flash.errors.settings_not_stored' })
      this.failed = true
    }
  }
}
