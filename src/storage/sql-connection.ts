export type SQLValue = string | number | null

/** One statement with "?" placeholders. */
export type SQLStatement = { statement: string; values?: SQLValue[] }

export type SQLRow = Record<string, any>

export type UpgradeStep = { toVersion: number; statements: string[] }

/**
 * An open database. Calls run first in, first out, and a transaction is one unit: no other
 * statement gets in between, so none is rolled back with it.
 */
export interface SQLConnection {
  readonly name: string
  runSet(statements: SQLStatement[], asTransaction: boolean): Promise<unknown>
  query(statement: SQLStatement): Promise<{ values: SQLRow[] }>
  close(): Promise<void>
  /** Closes and deletes the database. */
  delete(): Promise<void>
}
