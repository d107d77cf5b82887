/*
 * Keeps pictures and documents as rows of one SQLite table, each belonging to an account. A data
 * address is decoded and its type read from the first bytes before it becomes a row; a caller that
 * states the type itself goes straight to the insert. Reading takes the id alone, while removing
 * also needs the account that owns the row.
 */
import { randomUUID } from 'node:crypto'
import type Database from 'better-sqlite3-multiple-ciphers'

export type StoredFile = {
  id: string
  accountId: string
  kind: 'avatar' | 'document'
  name: string
  type: string
  content: Buffer
}

/**
 * Starts are lower-case hex and at most eight digits, because only four bytes are compared: ff d8
 * ff e0 reads 'ffd8ffe0', which begins with 'ffd8ff' and so is a JPEG.
 */
const SIGNATURES: [type: string, start: string][] = [
  ['image/png', '89504e47'],
  ['image/jpeg', 'ffd8ff'],
  ['image/gif', '47494638'],
  ['image/webp', '52494646'],
  ['application/pdf', '25504446'],
]

/** The content decides, not what the sender calls it. Anything unknown is bytes that no browser will open. */
const detectType = (content: Buffer) =>
  SIGNATURES.find(([, start]) => content.subarray(0, 4).toString('hex').startsWith(start))?.[0] ??
  'application/octet-stream'

const decodeDataUrl = (url: string) => Buffer.from(url.replace(/^data:[^,]*,/, ''), 'base64')

export class Files {
  constructor(private db: Database.Database) {}

  add(accountId: string, kind: StoredFile['kind'], dataUrl: string, name = ''): StoredFile | null {
    const content = decodeDataUrl(dataUrl)
    const type = detectType(content)
    // Pictures pass for both kinds, a PDF only as a document. Null means that nothing was stored.
    if (!(type.startsWith('image/') || (kind === 'document' && type === 'application/pdf'))) return null
    return this.addTyped({ id: randomUUID(), accountId, kind, name, type, content })
  }

  addTyped(file: StoredFile) {
    // The values are matched to the columns by position, so their order has to follow the table's.
    this.db.prepare('INSERT INTO files VALUES (@id, @accountId, @kind, @name, @type, @content)').run(file)
    return file
  }

  find(id: string) {
    return this.db.prepare<[string], StoredFile>('SELECT * FROM files WHERE id = ?').get(id) ?? null
  }

  listDocuments(accountId: string) {
    return this.db
      .prepare<[string], Pick<StoredFile, 'id' | 'name'>>(
        `SELECT id, name FROM files WHERE accountId = ? AND kind = 'document' ORDER BY rowid`,
      )
      .all(accountId)
  }

  measureDocuments(accountId: string) {
    return this.db
      .prepare<[string], { count: number; size: number }>(
        `SELECT count(*) AS count, coalesce(sum(length(content)), 0) AS size FROM files
          WHERE accountId = ? AND kind = 'document'`,
      )
      .get(accountId)!
  }

  removeAll(accountId: string) {
    this.db.prepare('DELETE FROM files WHERE accountId = ?').run(accountId)
  }

  remove(accountId: string, id: string) {
    this.db.prepare('DELETE FROM files WHERE accountId = ? AND id = ?').run(accountId, id)
  }
}
