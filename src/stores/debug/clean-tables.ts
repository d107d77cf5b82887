import { isSecret, MASK } from 'src/core/base/debug'

export type TableRow = Readonly<Record<string, unknown>>
export type Tables = Readonly<Record<string, readonly TableRow[]>>

function cleanDeep(value: unknown): unknown {
  if (value === null || typeof value !== 'object') return value
  if (Array.isArray(value)) return value.map(cleanDeep)
  return Object.fromEntries(
    Object.entries(value).map(([name, item]) => [name, isSecret(name, item) ? MASK : cleanDeep(item)]),
  )
}

function cleanCell(value: unknown): unknown {
  if (typeof value !== 'string' || !/^[[{]/.test(value)) return cleanDeep(value)
  try {
    return JSON.stringify(cleanDeep(JSON.parse(value)))
  } catch {
    return value
  }
}

/** Settings are rows of an id and a value: the id says whether the value is a secret. */
const cleanRow = (row: TableRow): TableRow =>
  Object.fromEntries(
    Object.entries(row).map(([name, value]) => {
      const isHidden = isSecret(name, value) || (name === 'value' && isSecret(String(row.id), value))
      return [name, isHidden ? MASK : cleanCell(value)]
    }),
  )

/** Everything that is stored, but no login, token or key. */
export const cleanTables = (tables: Tables): Tables =>
  Object.fromEntries(Object.entries(tables).map(([name, rows]) => [name, rows.map(cleanRow)]))
