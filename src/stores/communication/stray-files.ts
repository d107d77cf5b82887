import { THUMB_SUFFIX } from 'src/core/media/file-types'
import { AppFiles } from 'src/storage/files-api'
import { listBelow } from 'src/storage/list-below'
import type { PrivateSQL } from 'src/storage/private-sql'
import type { IncomingFiles } from '../transfer/incoming-files'

type Database = Pick<PrivateSQL, 'File' | 'Message' | 'Setting' | 'files'>

/** The folder that the last start has ended with. */
const LAST_FOLDER = 'TidiedFolder'
/** After years there are thousands, one for each day. */
const FOLDERS_PER_START = 20
/** Where the last run has stored something. */
const NEWEST_FOLDERS = 2

/** The newest ones each time, of the others the next few. */
export function chooseFolders(names: readonly string[], last: string): string[] {
  const [newest, others] = [names.toSorted().slice(-NEWEST_FOLDERS), names.toSorted().slice(0, -NEWEST_FOLDERS)]
  const next = others.findIndex(name => name > last)
  const turned = next < 0 ? others : [...others.slice(next), ...others.slice(0, next)]
  return [...newest, ...turned.slice(0, FOLDERS_PER_START)]
}

/** Deletes contents that belong to no message: the app ended while it stored or deleted one. Nothing waits for it. */
export async function deleteStrayFiles(db: Database, incoming: IncomingFiles): Promise<void> {
  // Should the database ever be new, the files are all that is left.
  if (!(await db.Message.read.hasAnyRow())) return
  const { userId } = db.files
  // What had begun to arrive.
  for (const { name: hash } of await listBelow(AppFiles.getDirContent, undefined, userId, 'temp', 'segments'))
    await incoming.release(hash, '')

  const folders = await listBelow(AppFiles.getDirContent, undefined, userId, 'files')
  const paths = new Map(folders.flatMap(({ name, path, isDir }) => (isDir ? [[name, path]] : [])))
  const chosen = chooseFolders([...paths.keys()], (await db.Setting.read.all()).get(LAST_FOLDER) ?? '')
  for (const dir of chosen) {
    const entries = await listBelow(AppFiles.getDirContent, paths.get(dir))
    const hashes = new Set(entries.map(({ name }) => name.replace(THUMB_SUFFIX, '')))
    const known = await db.File.read.hashesInDir(dir, [...hashes])
    for (const hash of hashes) if (!known.has(hash)) await incoming.deleteStray(dir, hash)
  }
  if (paths.size > chosen.length) await db.Setting.createUpdate(LAST_FOLDER, chosen.at(-1))
}
