/*
 * Opens the server's SQLite file in the given folder and brings its tables up to date before
 * anyone uses them. Everything here runs at each start, so each step must do no harm when
 * repeated: tables are created only if missing, the column is added only where it is absent, and
 * the last update empties the very field that it looks for.
 */
import { join } from 'node:path'
import Database from 'better-sqlite3-multiple-ciphers'
import { providePrivateFolder } from '../scripts/private-files'

const FILE = 'server.sqlite'

/**
 * An existing table is left as it is, so a column added only here never reaches older files; it
 * needs a step of its own below, as `loginId` has. The order of columns in `codes` matters too,
 * because codes are inserted by position, without column names.
 */
const SCHEMA = `
  CREATE TABLE IF NOT EXISTS accounts (
    id TEXT PRIMARY KEY, uuid TEXT NOT NULL UNIQUE, type TEXT NOT NULL, status TEXT NOT NULL,
    username TEXT COLLATE NOCASE UNIQUE, email TEXT COLLATE NOCASE UNIQUE, password TEXT,
    companyId TEXT, departmentId TEXT, createdAt INTEGER NOT NULL, details TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS accountsByCompany ON accounts (companyId);
  CREATE TABLE IF NOT EXISTS tokens (
    hash TEXT PRIMARY KEY, accountId TEXT NOT NULL, deviceId TEXT NOT NULL, device TEXT,
    expiresAt INTEGER NOT NULL, refreshUntil INTEGER NOT NULL, loginId TEXT
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS tokensByAccount ON tokens (accountId, deviceId);
  CREATE TABLE IF NOT EXISTS codes (
    accountId TEXT NOT NULL, purpose TEXT NOT NULL, hash TEXT, address TEXT NOT NULL,
    expiresAt INTEGER NOT NULL, tries INTEGER NOT NULL, issued INTEGER NOT NULL, issuedSince INTEGER NOT NULL,
    PRIMARY KEY (accountId, purpose)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS codesByAddress ON codes (address COLLATE NOCASE, purpose);
  CREATE TABLE IF NOT EXISTS failures (username TEXT PRIMARY KEY, count INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS devices (
    accountId TEXT NOT NULL, deviceId TEXT NOT NULL, name TEXT NOT NULL, kind INTEGER NOT NULL, os INTEGER NOT NULL,
    browserName INTEGER, type INTEGER, notificationStatus INTEGER NOT NULL, isSyncEnabled INTEGER NOT NULL,
    isBlocked INTEGER NOT NULL, hasPush INTEGER NOT NULL, lastOnlineCheck INTEGER NOT NULL, seenAt INTEGER NOT NULL,
    PRIMARY KEY (accountId, deviceId)
  );
  CREATE TABLE IF NOT EXISTS files (
    id TEXT PRIMARY KEY, accountId TEXT NOT NULL, kind TEXT NOT NULL, name TEXT NOT NULL, type TEXT NOT NULL,
    content BLOB NOT NULL
  );
  CREATE INDEX IF NOT EXISTS filesByAccount ON files (accountId, kind);
  CREATE TABLE IF NOT EXISTS invitations (token TEXT PRIMARY KEY, params TEXT NOT NULL) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS feedbacks (accountId TEXT NOT NULL, createdAt INTEGER NOT NULL, content TEXT NOT NULL);
`

export function openDatabase(folder: string): Database.Database {
  // The database and the files that SQLite may keep beside it, named before the database is
  // opened.
  providePrivateFolder(
    folder,
    ['', '-wal', '-shm', '-journal'].map(ending => FILE + ending),
  )
  const db = new Database(join(folder, FILE))
  db.pragma('journal_mode = WAL')
  // Who was deleted can't be read in the file either.
  db.pragma('secure_delete = ON')
  db.exec(SCHEMA)
  const columns = db.pragma('table_info(tokens)') as { name: string }[]
  // SQLite refuses to add a column twice, hence the look at the table first. Older tokens get
  // their own hash as `loginId`, so each stands for a separate login.
  if (!columns.some(({ name }) => name === 'loginId'))
    db.exec('ALTER TABLE tokens ADD COLUMN loginId TEXT; UPDATE tokens SET loginId = hash')
  // A reserved id must not stand in the way of the registration that it waits for.
  db.exec(`UPDATE accounts SET email = NULL, details = json_set(details, '$.invitedEmail', email)
    WHERE status = 'invited' AND email IS NOT NULL`)
  return db
}
