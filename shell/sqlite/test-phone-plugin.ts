import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CapacitorSQLitePlugin } from '@capacitor-community/sqlite'
import Database from 'better-sqlite3-multiple-ciphers'

export type PhoneSystem = 'android' | 'ios'
type Options = Record<string, any>
type Upgrade = { toVersion: number; statements: string[] }

/** What both systems share between their connections: the folder, and one passphrase for all of it. */
type Phone = { system: PhoneSystem; directory: string; secret: string; isFull: boolean }

const ENDING = 'SQLite.db'
const JOURNAL = '-journal'

const isFilteredDelete = (sql: string) => /^\s*delete from/i.test(sql) && /where/i.test(sql)

function connect(path: string, secret: string) {
  const db = new Database(path)
  try {
    if (secret) {
      db.pragma(`cipher = 'sqlcipher'`)
      db.pragma('legacy = 4')
      db.pragma('kdf_iter = 1') // nobody guesses the passphrase of a test
      db.pragma(`key = '${secret}'`)
    }
    db.pragma('synchronous = OFF') // nobody pulls the plug of a test
    db.prepare('SELECT count(*) FROM sqlite_master').get()
    return db
  } catch (error) {
    db.close()
    throw error
  }
}

/** One connection, as `Database.java` and `Database.swift` have it. */
class PhoneDatabase {
  private db?: Database.Database
  isOpen = false

  constructor(
    private readonly phone: Phone,
    readonly file: string,
    private readonly options: Options,
    private readonly upgrades: Upgrade[],
  ) {}

  private get isAndroid() {
    return this.phone.system === 'android'
  }

  get path() {
    return join(this.phone.directory, this.file)
  }

  open() {
    const { encrypted, version } = this.options
    if (encrypted && !this.phone.secret) throw new Error('No Passphrase stored')
    const db = connect(this.path, encrypted ? this.phone.secret : '')
    this.db = db
    this.isOpen = !this.isAndroid
    // Android's own part of it, in each new database
    if (this.isAndroid) db.exec('CREATE TABLE IF NOT EXISTS android_metadata (locale TEXT)')
    db.pragma('foreign_keys = ON')
    this.limit()
    const current = this.version()
    if (version > current && this.upgrades.length) this.upgrade(current, version)
    this.isOpen = true
  }

  /** On a full disk a database gets no further page. */
  limit() {
    const pages = this.phone.isFull ? (this.db!.pragma('page_count', { simple: true }) as number) : 1_000_000
    this.db!.pragma(`max_page_count = ${pages}`)
  }

  version = () => this.db!.pragma('user_version', { simple: true }) as number

  /** The plugin's own way, with a copy that it goes back to. */
  private upgrade(from: number, to: number) {
    const backup = join(this.phone.directory, `backup-${this.file}`)
    const { isFull } = this.phone
    if (isFull && this.isAndroid) {
      const content = readFileSync(this.path)
      writeFileSync(backup, content.subarray(0, content.length / 2)) // a copy that fails is ignored
    } else copyFileSync(this.path, backup) // iPhones clone it, which takes no room
    try {
      for (const { toVersion, statements } of this.upgrades) {
        if (toVersion <= from || toVersion > to) continue
        this.transaction(() => {
          for (const statement of statements) this.execute(statement)
        })
        this.db!.pragma(`user_version = ${toVersion}`)
      }
    } catch (error) {
      rmSync(this.path)
      copyFileSync(backup, this.path)
      this.close()
      throw error
    } finally {
      rmSync(backup)
    }
  }

  /** What is left open when a commit fails, Android rolls back. */
  transaction(work: () => void) {
    this.db!.exec(this.isAndroid ? 'BEGIN EXCLUSIVE' : 'BEGIN TRANSACTION')
    let isCommitting = false
    try {
      work()
      isCommitting = true
      this.db!.exec('COMMIT')
    } catch (error) {
      if (this.db!.inTransaction && (this.isAndroid || !isCommitting)) this.db!.exec('ROLLBACK')
      throw error
    }
  }

  execute(text: string) {
    if (this.isAndroid) {
      for (const statement of text.split(';\n')) {
        if (isFilteredDelete(statement) && !this.isOpen) throw new Error('isLastModified: Database not opened')
        this.step(statement, [])
      }
    } else if (/delete from/i.test(text)) {
      // It cuts the text at each ";" and throws the last part away.
      this.db!.exec(text.replaceAll('\n', '').split(';').slice(0, -1).join(';'))
    } else this.db!.exec(text)
  }

  private bind(values: unknown[]) {
    // The JSON in between has no other numbers. An iPhone binds each of them as a float.
    return values.map(value => (this.isAndroid && Number.isSafeInteger(value) ? BigInt(value as number) : value))
  }

  /** Neither system takes a row from what is no query. */
  private step(text: string, values: unknown[]) {
    const statement = this.db!.prepare(text)
    if (!statement.reader) return void statement.run(...this.bind(values))
    if (statement.all(...this.bind(values)).length) throw new Error('Queries can be performed using query methods only')
  }

  executeSet(set: { statement: string; values: unknown[] }[], isTransaction: boolean) {
    const total = this.db!.prepare('SELECT total_changes()').pluck()
    const lastId = this.db!.prepare('SELECT last_insert_rowid()').pluck()
    const before = total.get() as number
    const work = () => {
      for (const { statement, values } of set) {
        this.step(statement, values)
        if (lastId.get() === -1) throw new Error('lastId equals -1')
      }
    }
    if (isTransaction) this.transaction(work)
    else work()
    return { changes: { changes: (total.get() as number) - before } }
  }

  query(text: string, values: unknown[]) {
    const statement = this.db!.prepare(text)
    if (!statement.reader) {
      statement.run(...this.bind(values))
      return []
    }
    const rows = statement.all(...this.bind(values)) as object[]
    const names = statement.columns().map(({ name }) => name)
    if (!this.isAndroid) return rows.length ? [{ ios_columns: names }, ...rows] : rows
    // Its cursor takes what stands before a "." for the name of a table, and finds no such column.
    const lost = names.find(name => name.includes('.'))
    if (rows.length && lost) throw new Error(`in selectSQL cursor: no column ${lost}`)
    return rows
  }

  rollback() {
    if (!this.isAndroid || this.db!.inTransaction) this.db!.exec('ROLLBACK')
  }

  close() {
    this.db?.close()
    this.isOpen = false
  }
}

/**
 * The phones' SQLite plugin as its Java and Swift sources have it, over this SQLite: with what it refuses, changes and
 * forgets on either system. It shows that the app gets on with the plugin, not that a phone does.
 */
export function createPhonePlugin({ system, directory }: Pick<Phone, 'system' | 'directory'>) {
  mkdirSync(directory, { recursive: true })
  const phone: Phone = { system, directory, secret: '', isFull: false }
  const connections = new Map<string, PhoneDatabase>()
  const upgrades = new Map<string, Upgrade[]>()

  const find = (database: string) => {
    const connection = connections.get(database)
    if (!connection) throw new Error(`No available connection for database ${database}`)
    return connection
  }
  const findOpen = (database: string) => {
    const connection = find(database)
    if (!connection.isOpen) throw new Error(`database ${database} not opened`)
    return connection
  }
  const close = (database: string) => {
    if (system === 'android') find(database)
    const connection = connections.get(database)
    if (connection?.isOpen) connection.close()
    connections.delete(database)
  }
  const closeAll = () => [...connections.keys()].forEach(close)
  const isReadable = (path: string, secret: string) => {
    try {
      connect(path, secret).close()
      return true
    } catch {
      return false
    }
  }
  /** Whether it is encrypted, by what opens it. */
  const stateOf = (path: string) => {
    if (isReadable(path, '')) return false
    if (phone.secret && isReadable(path, phone.secret)) return true
    throw new Error('Database unknown')
  }

  const methods: Record<string, (options: Options) => unknown> = {
    addUpgradeStatement: ({ database, upgrade }) => void upgrades.set(database, upgrade),
    createConnection({ database, ...options }) {
      if (connections.has(database)) throw new Error(`Connection ${database} already exists`)
      const steps = upgrades.get(database) ?? []
      connections.set(database, new PhoneDatabase(phone, `${database}${ENDING}`, options, steps))
    },
    open: ({ database }) => find(database).open(),
    closeConnection: ({ database }) => close(database),
    getVersion: ({ database }) => ({ version: find(database).version() }),
    getUrl: ({ database }) => ({ url: `file://${find(database).path}` }),
    execute({ database, statements, transaction = true }) {
      const connection = findOpen(database)
      if (transaction) connection.transaction(() => connection.execute(statements))
      else connection.execute(statements)
    },
    executeSet: ({ database, set, transaction = true }) => findOpen(database).executeSet(set, transaction),
    query: ({ database, statement, values }) => ({ values: findOpen(database).query(statement, values) }),
    rollbackTransaction: ({ database }) => findOpen(database).rollback(),
    deleteDatabase({ database }) {
      const connection = find(database)
      if (existsSync(connection.path) && !connection.isOpen) connection.open()
      connection.close()
      for (const ending of ['', JOURNAL]) rmSync(connection.path + ending, { force: true })
    },
    isDatabaseEncrypted({ database }) {
      const path = join(directory, `${database}${ENDING}`)
      if (!existsSync(path)) throw new Error('Database does not exist')
      return { result: stateOf(path) }
    },
    checkEncryptionSecret({ passphrase }) {
      closeAll()
      if (!phone.secret) throw new Error('No passphrase stored')
      return { result: phone.secret === passphrase }
    },
    clearEncryptionSecret() {
      closeAll()
      phone.secret = ''
    },
    setEncryptionSecret({ passphrase }) {
      closeAll()
      if (phone.secret) throw new Error('a passphrase has already been set')
      phone.secret = passphrase
      for (const file of readdirSync(directory)) {
        if (!file.endsWith(ENDING)) continue
        try {
          stateOf(join(directory, file))
        } catch {
          throw new Error(`State for: ${file} not correct`)
        }
      }
    },
  }

  const calls: string[] = []
  const plugin = Object.fromEntries(
    Object.entries(methods).map(([name, method]) => [
      name,
      async (options?: Options) => {
        calls.push(name)
        const result = method(JSON.parse(JSON.stringify(options ?? {})))
        return result && JSON.parse(JSON.stringify(result))
      },
    ]),
  ) as unknown as CapacitorSQLitePlugin

  return {
    plugin,
    /** The names of the methods that were called, in order. */
    calls,
    deleteFile: async (uri: string) => rmSync(uri.replace('file://', '')),
    /** The disk takes nothing more, or has room again. */
    setFull(isFull: boolean) {
      phone.isFull = isFull
      for (const connection of connections.values()) if (connection.isOpen) connection.limit()
    },
    end: closeAll,
  }
}
