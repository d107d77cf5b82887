import { Environment } from 'src/core/environment/environment'
import { BaseSQL } from './base-sql'
import { createFilesApi, type FilesApi } from './files-api'
import { FilesApiCommon } from './files-api-common'
import { JobsSQL } from './jobs-sql'
import { blockTable } from './main/block'
import { chatTable } from './main/chat'
import { contactTable } from './main/contact'
import { contactBookMemberTable, contactBookTable } from './main/contact-book'
import { deletedMessageTable } from './main/deleted-message'
import { fileTable } from './main/file'
import { messageTable } from './main/message'
import { messageReceiverTable } from './main/message-receiver'
import { readNewsTable } from './main/read-news'
import { settingTable } from './main/setting'
import { readRows } from './main/sql'
import { waitingTable } from './main/waiting'
import type { FileRecord } from './records'
import type { SQLConnection } from './sql-connection'
import { UncheckedFiles } from './unchecked-files'

const DUMPED_TABLES = [
  'Setting',
  'Contact',
  'ContactBook',
  'ContactBookMember',
  'Chat',
  'Message',
  'MessageReceiver',
  'File',
  'DicomMetadata',
] as const

type Options = {
  files?: FilesApi
  /** Whether the database was opened with its search index. */
  hasSearch?: boolean
}

/** Everything that one signed-in user has stored on this device. */
export class PrivateSQL extends BaseSQL {
  readonly jobs: JobsSQL
  readonly files: FilesApi
  readonly hasSearch: boolean

  readonly Setting = settingTable(this)
  readonly Block = blockTable(this)
  readonly Contact = contactTable(this)
  readonly ContactBook = contactBookTable(this)
  readonly ContactBookMember = contactBookMemberTable(this)
  readonly File = fileTable(this)
  readonly Message = messageTable(this, this.File)
  readonly Chat = chatTable(this, this.Message, this.File)
  readonly MessageReceiver = messageReceiverTable(this)
  readonly DeletedMessage = deletedMessageTable(this)
  readonly ReadNews = readNewsTable(this)
  readonly OutgoingQmail = waitingTable(this, 'OutgoingQmail')
  readonly QmailNotice = waitingTable(this, 'QmailNotice')
  readonly BridgeSending = waitingTable(this, 'BridgeSending')
  readonly uncheckedFiles = new UncheckedFiles(this.Setting)

  constructor(userId: string, db: SQLConnection, jobsDb: SQLConnection, options: Options = {}) {
    super(db)
    this.jobs = new JobsSQL(jobsDb)
    this.files = options.files ?? createFilesApi(userId)
    this.hasSearch = options.hasSearch ?? !Environment.isWeb
  }

  /** Whether all of it is here, and checked: people may look at it. */
  async hasFile(file: Pick<FileRecord, 'dir' | 'hash'>): Promise<boolean> {
    const dir = await this.uncheckedFiles.findDir(file)
    return !!dir && this.files.isFileExist(dir, file.hash)
  }

  /**
   * The log beside a desktop's database never gets shorter by itself: what was deleted can be read behind what is written
   * later, and in the database until the log is taken over. Elsewhere this does nothing.
   */
  async emptyLog(): Promise<void> {
    await this.executeQuery('PrivateSQL.emptyLog', { statement: 'PRAGMA wal_checkpoint(TRUNCATE)' }).catch(
      error => console.error('The log of the database stays', error), // until the next time, or the end of the app
    )
  }

  /** For the debug views: every row as it is stored. */
  async getFullDatabaseData() {
    const tables = await Promise.all(
      DUMPED_TABLES.map(async name => [name, await readRows(this, `${name}.query.all`, `SELECT * FROM ${name}`)]),
    )
    return { ...Object.fromEntries(tables), Jobs: await this.jobs.Job.read.all() }
  }

  /**
   * One database that fails to close keeps neither the other one open nor the user's files on the device. It fails when
   * anything is left that was to be deleted.
   */
  override async destroy(deleteData: boolean) {
    const ends = [
      () => super.destroy(deleteData),
      () => this.jobs.destroy(deleteData),
      async () => {
        if (this.files instanceof FilesApiCommon) this.files.destroy()
        const failure = deleteData && (await this.files.deleteUserDir())
        if (failure) throw new Error(failure)
      },
    ]
    const failures: unknown[] = []
    for (const end of ends) await end().catch(error => failures.push(error))
    if (failures.length) throw failures[0]
  }
}
