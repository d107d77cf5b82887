import { isRecord } from './is-record'

// What the sign-in needs; `more-readers.ts` has more.

/**
 * Answers what came from outside as the app may hold it; anything else it throws out. `drop` hears of items that a list had
 * to leave out.
 */
export type Read<T> = (value: unknown, drop?: () => void) => T

export function demand(holds: boolean): asserts holds {
  if (!holds) throw new TypeError('Unfit')
}

export const orNull = <T>(read: () => T): T | null => {
  try {
    return read()
  } catch {
    return null
  }
}

export const isFit = (read: Read<unknown>, value: unknown): boolean => orNull(() => [read(value)]) !== null

/** The value as it stands, if it passes. */
export const passing =
  <T>(passes: (value: unknown) => boolean): Read<T> =>
  value => {
    demand(passes(value))
    return value as T
  }

export const text = passing<string>(value => typeof value === 'string')
export const flag = passing<boolean>(value => typeof value === 'boolean')
export const number = passing<number>(Number.isFinite)
export const anyRecord = passing<Record<string, unknown>>(isRecord)

/** One of an enum's values. An enum of numbers also holds its names, each under its number. */
export const oneOf = <T extends string | number>(values: Readonly<Record<string, T | string>>) =>
  passing<T>(value => Object.entries(values).some(([name, item]) => item === value && Number.isNaN(Number(name))))

export const mapOf =
  <T>(key: Read<string>, read: Read<T>): Read<Record<string, T>> =>
  value =>
    Object.fromEntries(Object.entries(anyRecord(value)).map(([name, item]) => [key(name), read(item)]))

/** With these members, among any others. */
export const having =
  <T extends object>(members?: { readonly [K in keyof T]?: Read<unknown> }): Read<T> =>
  (value, drop) => {
    const copy = { ...anyRecord(value) } as { [K in keyof T]: unknown }
    for (const name in members) copy[name] = members[name]!(copy[name], drop)
    return copy as T
  }

/** One item that the app can't read must not hide the others. */
export const allFit =
  <T>(read: Read<T>): Read<T[]> =>
  (value, drop) => {
    demand(Array.isArray(value))
    const items = value.flatMap(item => orNull(() => [read(item, drop)]) ?? [])
    if (items.length < value.length) drop?.()
    return items
  }

/** A member without which the rest is still of use. */
export const ifFit =
  <T>(read: Read<T>): Read<T | null | undefined> =>
  (value, drop) =>
    value === undefined ? value : orNull(() => read(value, drop))
