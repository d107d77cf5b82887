import { readJson } from '../read-json'
import type { SQLRow, SQLStatement, SQLValue } from '../sql-connection'

/** How a value goes into its column and comes back. */
const KINDS = {
  /** As it stands, also when empty. */
  fixed: { toRow: value => value ?? null, toRecord: value => value },
  /** An empty text and 0 count as no value. */
  value: { toRow: value => value || null, toRecord: value => value || undefined },
  bool: { toRow: value => (value ? 1 : 0), toRecord: value => !!value },
  /** 1 or null. */
  flag: { toRow: value => (value ? 1 : null), toRecord: value => !!value },
  boolOrNull: {
    toRow: value => (value === undefined || value === null ? null : value ? 1 : 0),
    toRecord: value => (value === null ? undefined : !!value),
  },
  csv: { toRow: value => value?.join(',') || null, toRecord: value => (value ? value.split(',') : undefined) },
  json: {
    toRow: value => (value === undefined || value === null ? null : JSON.stringify(value)),
    toRecord: value => (value === null ? undefined : readJson(value)),
  },
} satisfies Record<string, { toRow: (value: any) => SQLValue; toRecord: (value: any) => unknown }>

type ColumnKind = keyof typeof KINDS

type MemberOf<Record> = Record extends unknown ? keyof Record : never

/**
 * The columns of a table, one for each member of its records: what has none would be lost without a word. A column that is
 * named apart from its member is given with its kind.
 */
type Columns<Record> = {
  [Member in MemberOf<Record>]-?: ColumnKind | [kind: ColumnKind, column: string] | 'not stored'
}

const entries = (columns: { [member: string]: ColumnKind | [ColumnKind, string] | 'not stored' }) =>
  Object.entries(columns).flatMap(([member, stored]) => {
    if (stored === 'not stored') return []
    const [kind, column] = typeof stored === 'string' ? [stored, member] : stored
    return { column, member, ...KINDS[kind] }
  })

export function dropUndefinedFields<T extends object>(record: T): T {
  for (const [name, value] of Object.entries(record)) {
    if (value === undefined || value === null) delete record[name as keyof T]
  }
  return record
}

export function rowMapper<Record extends object>(columns: Columns<Record>) {
  const list = entries(columns)
  return {
    objectToRow: (record: Record): SQLRow =>
      Object.fromEntries(
        list.map(({ column, member, toRow }) => [column, toRow((record as { [name: string]: any })[member])]),
      ),
    // Thousands of rows pass here at once: what has no value is never set, since deleting it again is slow.
    rowToObject(row: SQLRow): Record {
      const record: { [name: string]: unknown } = {}
      for (const { column, member, toRecord } of list) {
        const value = toRecord(row[column] ?? null)
        if (value !== undefined && value !== null) record[member] = value
      }
      return record as Record
    },
  }
}

type InsertOptions = {
  orIgnore?: boolean
  onConflict?: { key: string; update: string[] }
  /** A query: when it finds anything, the row is left out. */
  unless?: { query: string; value: SQLValue }
}

/** Inserts a row whose members are named like the table's columns. */
export function insertRow(
  table: string,
  row: SQLRow,
  { orIgnore, onConflict, unless }: InsertOptions = {},
): SQLStatement {
  const values = Object.values(row) as SQLValue[]
  const places = values.map(() => '?').join(', ')
  const update = onConflict?.update.map(column => `${column} = excluded.${column}`).join(', ')
  return {
    statement: [
      `INSERT ${orIgnore ? 'OR IGNORE ' : ''}INTO ${table} (${Object.keys(row).join(', ')})`,
      unless ? `SELECT ${places} WHERE NOT EXISTS (${unless.query})` : `VALUES (${places})`,
      onConflict && `ON CONFLICT (${onConflict.key}) DO UPDATE SET ${update}`,
    ]
      .filter(Boolean)
      .join(' '),
    values: unless ? [...values, unless.value] : values,
  }
}
