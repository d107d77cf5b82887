import { THUMB_SUFFIX } from 'src/core/media/file-types'
import { AppFiles, type DirContentEntry } from 'src/storage/files-api'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { IncomingFiles } from '../transfer/incoming-files'

type Database = Pick<PrivateSQL, 'File' | 'Message' | 'files'>

async function listBelow(path: string | undefined, ...names: string[]): Promise<DirContentEntry[]> {
  const entries = await AppFiles.getDirContent(path)
  const [name, ...others] = names
  if (name === undefined) return entries
  const next = entries.find(entry => entry.isDir && entry.name === name)
  return next ? listBelow(next.path, ...others) : []
}

/**
 * Deletes contents that belong to no message: the app ended while it stored or deleted one. Only before the outbox goes
 * on, which stores contents ahead of their message.
 */
export async function deleteStrayFiles(db: Database, incoming: IncomingFiles): Promise<void> {
  // Should the database ever be new, the files are all that is left.
  if (!(await db.Message.read.hasAnyRow())) return
  const { userId } = db.files
  for (const { name: dir, path, isDir } of await listBelow(undefined, userId, 'files')) {
    if (!isDir) continue
    const hashes = new Set((await listBelow(path)).map(({ name }) => name.replace(THUMB_SUFFIX, '')))
    const known = await db.File.read.hashesInDir(dir, [...hashes])
    for (const hash of hashes) if (!known.has(hash)) await incoming.deleteStray(dir, hash)
  }
  // What had begun to arrive.
  for (const { name: hash } of await listBelow(undefined, userId, 'temp', 'segments')) await incoming.release(hash, '')
}
