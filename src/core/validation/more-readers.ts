import { anyRecord, demand, passing, type Read, text } from './readers'

export const matching = (pattern: RegExp) => passing<string>(value => pattern.test(text(value)))

/** Of an account or a guest. */
export const USER_ID = /^(\d{16}|\d{20})$/
export const userId = matching(USER_ID)

export const optional =
  <T>(read: Read<T>): Read<T | undefined> =>
  value =>
    value === undefined || value === null ? undefined : read(value)

export const nullable =
  <T>(read: Read<T>): Read<T | null> =>
  value =>
    value === null ? null : read(value)

export const list =
  <T>(read: Read<T>, max = Infinity): Read<T[]> =>
  value => {
    demand(Array.isArray(value) && value.length <= max)
    return value.map(item => read(item))
  }

/** Each member needs its reader, also one that may be missing: what has none would be dropped without a word. */
type Readers<T> = { [K in keyof Required<T>]: Read<T[K]> }

/** Without unknown members. */
export const record =
  <T extends object>(members: NoInfer<Readers<T>>): Read<T> =>
  value => {
    const source = anyRecord(value)
    const entries = Object.entries<Read<unknown>>(members).flatMap(([name, read]) => {
      const member = read(Object.hasOwn(source, name) ? source[name] : undefined)
      return member === undefined ? [] : [[name, member]]
    })
    return Object.fromEntries(entries)
  }
