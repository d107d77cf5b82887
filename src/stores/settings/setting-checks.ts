import { isRecord } from 'src/core/is-record'

/** Tells whether a value from storage may be used. Rows can be damaged, or come from another version of the app. */
export type SettingCheck = (value: unknown) => boolean

export const isOneOf =
  (choices: object): SettingCheck =>
  value =>
    Object.values(choices).includes(value)

/** Of the same kind as an example; null stands for a text that may be absent. */
export const isLike =
  (example: unknown): SettingCheck =>
  value => {
    if (example === null) return value === null || typeof value === 'string'
    if (Array.isArray(example))
      return Array.isArray(value) && value.every(item => typeof item === 'string' || isRecord(item))
    if (!isRecord(example)) return typeof value === typeof example
    return isRecord(value) && Object.entries(example).every(([name, member]) => isLike(member)(value[name]))
  }

export const isRecordOf =
  (isMember: SettingCheck): SettingCheck =>
  value =>
    isRecord(value) && Object.values(value).every(isMember)
