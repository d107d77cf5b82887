import type { BaseSQL } from '../base-sql'
import type { SQLRow, SQLValue } from '../sql-connection'

export type Sql = Pick<BaseSQL, 'executeStatement' | 'executeTransaction' | 'executeQuery'>

export async function readRows(sql: Sql, name: string, statement: string, values: SQLValue[] = []): Promise<SQLRow[]> {
  return (await sql.executeQuery(name, { statement, values })).values
}

export async function readRow(
  sql: Sql,
  name: string,
  statement: string,
  values: SQLValue[] = [],
): Promise<SQLRow | undefined> {
  return (await readRows(sql, name, statement, values))[0]
}

export async function write(sql: Sql, name: string, statement: string, values: SQLValue[]): Promise<void> {
  await sql.executeStatement(name, { statement, values })
}

const KEYS_PER_QUERY = 512

/**
 * For lists of thousands: a few queries instead of one for each row. `getStatement` gets the placeholders of the keys.
 * One query after the other, so that whoever asks for something meanwhile has a turn in between.
 */
export async function readByKeys(
  sql: Sql,
  name: string,
  keys: readonly string[],
  getStatement: (places: string) => string,
): Promise<SQLRow[]> {
  const rows: SQLRow[][] = []
  for (let start = 0; start < keys.length; start += KEYS_PER_QUERY) {
    const slice = keys.slice(start, start + KEYS_PER_QUERY)
    // Few different lengths, so that SQLite can keep the statements.
    const places: SQLValue[] = Array(2 ** Math.ceil(Math.log2(slice.length))).fill(null)
    const statement = getStatement(places.map(() => '?').join(', '))
    rows.push(await readRows(sql, name, statement, [...slice, ...places.slice(slice.length)]))
  }
  return rows.flat()
}
