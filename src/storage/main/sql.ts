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
