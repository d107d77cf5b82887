import { THUMB_SUFFIX } from 'src/core/media/file-types'
import { AppFiles } from 'src/storage/files-api'
import { listBelow } from 'src/storage/list-below'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { IncomingFiles } from '../transfer/incoming-files'

type Database = Pick<PrivateSQL, 'File' | 'Message' | 'files'>

/**
 * Deletes contents that belong to no message: the app ended while it stored or deleted one. Only before the outbox goes
 * on, which stores contents ahead of their message.
 */
export async function deleteStrayFiles(db: Database, incoming: IncomingFiles): Promise<void> {
  // Should the database ever be new, the files are all that is left.
  if (!(await db.Message.read.hasAnyRow())) return
  const { userId } = db.files
  for (const { name: dir, path, isDir } of await listBelow(AppFiles.getDirContent, undefined, userId, 'files')) {
    if (!isDir) continue
    const hashes = new Set(
      (await listBelow(AppFiles.getDirContent, path)).map(({ name }) => name.replace(THUMB_SUFFIX, '')),
    )
    const known = await db.File.read.hashesInDir(dir, [...hashes])
    for (const hash of hashes) if (!known.has(hash)) await incoming.deleteStray(dir, hash)
  }
  // What had begun to arrive.
  for (const { name: hash } of await listBelow(AppFiles.getDirContent, undefined, userId, 'temp', 'segments'))
    await incoming.release(hash, '')
}
