/*
 * Stores the jobs of one user and reads, updates and deletes them through the connection handling
 * of `BaseSQL`. Jobs pass through `JobTable` on the way in and out, so callers never see rows.
 * Statements are built by small functions and run by three private helpers: one for reading, one
 * for a single statement, and one that puts a list into a transaction. Copies for own devices are
 * read in pages, apart from the other jobs.
 */
import { JobType } from 'src/core/records/job-enums'
import { insertRow } from './adapters/columns'
import { JobTable } from './adapters/tables'
import { BaseSQL } from './base-sql'
import type { Job } from './records'
import type { SQLStatement, SQLValue } from './sql-connection'

const insertJob = (job: Job) => insertRow('Job', JobTable.objectToRow(job))

/** Several devices may have to hear of the same 10,000 messages: their list is handed over once. */
function insertJobs(jobs: readonly Job[]): SQLStatement[] {
  // From the stored text of a list to the ids of the jobs that carry it. Two jobs with
  // ["other","b"] and one with ["c"] make three inserts and two updates.
  const jobsByList = new Map<string, string[]>()
  const inserts = jobs.map(job => {
    // The list stays out of the insert, so the column is empty until the update fills it.
    const { readIds, ...row } = JobTable.objectToRow(job)
    if (readIds) jobsByList.set(readIds, [...(jobsByList.get(readIds) ?? []), job.id])
    return insertRow('Job', row)
  })
  const lists = Array.from(jobsByList, ([readIds, ids]) => ({
    statement: 'UPDATE Job SET readIds = ? WHERE id IN (SELECT value FROM json_each(?))',
    values: [readIds, JSON.stringify(ids)],
  }))
  // The updates find their rows by id, so they must follow the inserts and share their
  // transaction.
  return [...inserts, ...lists]
}

const COPY = JobType.SyncQmailToInternalDevice

/**
 * `column` becomes part of the SQL text, so pass only fixed column names; the value is bound.
 */
const deleteBy = (column: string, value: SQLValue): SQLStatement => ({
  statement: `DELETE FROM Job WHERE ${column} = ?`,
  values: [value],
})

/** What still has to be delivered or synchronised. */
export class JobsSQL extends BaseSQL {
  /**
   * Arrow functions keep `this`, so `Job` and its groups can be taken out of the instance and used
   * alone.
   */
  readonly Job = {
    create: (job: Job) => this.execute('create', insertJob(job)),

    /** Ends jobs and starts the ones that follow from them, all or nothing. */
    createDeleteMultiple: (jobs: Job[], deleteIds: string[] = []) =>
      this.executeAll('T JobsSQL.Job.createDeleteMultiple', [
        ...insertJobs(jobs),
        ...deleteIds.map(id => deleteBy('id', id)),
      ]),

    read: {
      all: async (): Promise<Job[]> => (await this.readRows('all', 'SELECT * FROM Job')).map(JobTable.rowToObject),
      /** Without messages for own devices. */
      withoutCopies: async (): Promise<Job[]> =>
        (await this.readRows('withoutCopies', 'SELECT * FROM Job WHERE type <> ?', COPY)).map(JobTable.rowToObject),
      /** Messages for own devices, of which tens of thousands may wait: those behind `last`, null behind all of them. */
      copies: async (limit: number, last = 0): Promise<{ jobs: Job[]; last: number | null }> => {
        // `*` leaves out the rowid, hence the alias. Going on from a rowid, unlike an offset,
        // skips nothing when jobs of earlier pages are deleted meanwhile.
        const statement = 'SELECT rowid AS number, * FROM Job WHERE type = ? AND rowid > ? ORDER BY rowid LIMIT ?'
        const rows = await this.readRows('copies', statement, COPY, last, limit)
        // A full page may have more behind it, even if the next one turns out empty. `limit` must
        // be at least 1, since a full page is asked for its last row.
        return { jobs: rows.map(JobTable.rowToObject), last: rows.length === limit ? rows.at(-1)!.number : null }
      },
    },

    update: {
      priority: (id: string, priority: number | null) =>
        this.execute('update.priority', {
          statement: 'UPDATE Job SET priority = ? WHERE id = ?',
          values: [priority, id],
        }),
      // All ids travel as one JSON value, so their number doesn't change the statement. A null
      // `deviceId` clears the mark.
      takenBy: async (ids: readonly string[], deviceId: string | null) => {
        if (!ids.length) return
        await this.execute('update.takenBy', {
          statement: 'UPDATE Job SET takenBy = ? WHERE id IN (SELECT value FROM json_each(?))',
          values: [deviceId, JSON.stringify(ids)],
        })
      },
      // An empty list still runs the statement, but matches no row.
      sentPushes: (ids: string[]) =>
        this.execute('update.sentPushes', {
          statement: 'UPDATE Job SET sentPush = 1 WHERE id IN (SELECT value FROM json_each(?))',
          values: [JSON.stringify(ids)],
        }),
    },

    delete: {
      byIds: (ids: string[]) =>
        this.executeAll(
          '[JobsSQL.Job.delete.single, ...]',
          ids.map(id => deleteBy('id', id)),
        ),
      byTypes: (types: JobType[]) =>
        this.executeAll(
          '[JobsSQL.Job.delete.byType, ...]',
          types.map(type => deleteBy('type', type)),
        ),
      byMessageId: (id: string) => this.execute('delete.byMessageId', deleteBy('messageId', id)),
      byReceiverId: (id: string) => this.execute('delete.byReceiverId', deleteBy('receiverId', id)),
      byDeviceId: (id: string) => this.execute('delete.byDeviceId', deleteBy('deviceId', id)),
    },
  }

  private async readRows(name: string, statement: string, ...values: SQLValue[]) {
    return (await this.executeQuery(`JobsSQL.Job.read.${name}`, { statement, values })).values
  }

  private async execute(name: string, statement: SQLStatement): Promise<void> {
    await this.executeStatement(`JobsSQL.Job.${name}`, statement)
  }

  /**
   * With nothing to do, no transaction is started.
   */
  private async executeAll(name: string, statements: SQLStatement[]): Promise<void> {
    if (statements.length) await this.executeTransaction(name, statements)
  }
}
