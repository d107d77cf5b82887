import { isRecord } from 'src/core/validation/is-record'
import { having, passing, type Read } from 'src/core/validation/readers'

const isTextOrRecord = (value: unknown) => typeof value === 'string' || isRecord(value)

/** For values of the same kind as an example; null stands for a text that may be absent. */
export function like(example: unknown): Read<unknown> {
  if (example === null) return passing(value => value === null || typeof value === 'string')
  if (Array.isArray(example)) return passing(value => Array.isArray(value) && value.every(isTextOrRecord))
  if (!isRecord(example)) return passing(value => typeof value === typeof example)
  return having(Object.fromEntries(Object.entries(example).map(([name, member]) => [name, like(member)])))
}
