import { BaseStore } from 'src/core/base/base-store'
import { DebugSection, report } from 'src/core/base/debug'
import { describeException } from 'src/core/failures/describe-exception'
import { isDiskFull } from 'src/core/failures/system-failures'
import type { SQLConnection, SQLStatement } from './sql-connection'

const MARKS = {
  statement: { start: '\u{23E9}', end: '\u{2705}' },
  query: { start: '\u{27A1}\u{FE0F}', end: '\u{1F7E2}' },
}

const DISK_FULL_PAUSE_MS = 86_400_000

const sizeOf = (data: unknown) => JSON.stringify(data).length

/**
 * One open database. Nothing is queued here: the connection runs calls in the order in which they come and a
 * transaction as one unit, so a statement made beside a transaction is neither overtaken nor rolled back by it.
 */
export class BaseSQL {
  /** The number of calls made so far; it ties the two log records of a call together. */
  counter = 0
  /** On a full disk one write after another fails, while small ones may still find a place. */
  private static silentUntil = 0
  private static missingRoom = 0
  private isOver = false
  readonly db: SQLConnection
  readonly dbName: string

  constructor(db: SQLConnection) {
    this.db = db
    this.dbName = db.name
  }

  executeStatement(name: string, statement: SQLStatement) {
    return this.write(name, statement, () => this.db.runSet([statement], false))
  }

  executeTransaction(name: string, statements: SQLStatement[]) {
    return this.write(name, statements, () => this.db.runSet(statements, true))
  }

  executeQuery(name: string, statement: SQLStatement) {
    return this.trace(name, statement, true, () => this.db.query(statement))
  }

  async destroy(deleteDatabase: boolean) {
    this.isOver = true
    await (deleteDatabase ? this.db.delete() : this.db.close())
  }

  private async write(name: string, data: SQLStatement | SQLStatement[], run: () => Promise<unknown>) {
    try {
      const result = await this.trace(name, data, false, run)
      // There is room again: the next time is news.
      if (BaseSQL.silentUntil && sizeOf(data) >= BaseSQL.missingRoom) BaseSQL.silentUntil = 0
      return result
    } catch (error) {
      if (this.isOver) throw error // whoever signs out meanwhile has nothing to read about it
      this.tell(error, data)
      // Without the values: they are what people write to one another.
      const texts = [data].flat().map(({ statement }) => statement)
      console.error('DB error:', {
        name,
        ...(Array.isArray(data) ? { statements: texts } : { statement: texts[0] }),
        error,
      })
      throw error
    }
  }

  private tell(error: unknown, data: unknown) {
    const entry = describeException(error)
    if (isDiskFull(error)) {
      if (Date.now() < BaseSQL.silentUntil) return
      BaseSQL.missingRoom = sizeOf(data)
      BaseSQL.silentUntil = Date.now() + DISK_FULL_PAUSE_MS
    }
    BaseStore.emitError(entry)
  }

  private async trace<T>(name: string, data: unknown, isQuery: boolean, run: () => Promise<T>): Promise<T> {
    const id = `${this.dbName}-${++this.counter}`
    const marks = isQuery ? MARKS.query : MARKS.statement
    report(DebugSection.SQLStatements, () => ({ id: id + marks.start, isQuery, name, data }))
    const result = await run()
    report(DebugSection.SQLStatements, () => ({ id: id + marks.end, isQuery, name, data: result }))
    return result
  }
}
