import { format } from 'date-fns/format'
import { THUMB_SUFFIX } from 'src/core/file-types'
import type { FilesApi } from 'src/storage/files-api'
import type { FileMetadata, QmailFiles } from './qmail-files'

export const getTodayFilesDirName = (): string => format(Date.now(), 'yyyy-MM-dd')

type Files = Pick<FilesApi, 'copyEditorFileToUserFiles' | 'isFileExist' | 'writeFile'>

/** Fails unless everything lies where the rows of the message will look for it; the result names the directories. */
export async function storeContents(
  files: Files,
  { fileIdToMetadata, hashToFileContent }: QmailFiles,
): Promise<Map<string, FileMetadata & { dir: string }>> {
  const today = getTodayFilesDirName()
  const stored = new Map(Array.from(fileIdToMetadata, ([id, file]) => [id, { ...file, dir: file.dir || today }]))
  const dirs = new Map(Array.from(stored.values(), ({ hash, dir }) => [hash, dir]))
  for (const [hash, { fileId, thumb }] of hashToFileContent) {
    const dir = dirs.get(hash) ?? today
    // A row may name a directory long before the content arrives in it.
    const isThere = () => files.isFileExist(dir, hash)
    if (!(await isThere())) {
      const error = await files.copyEditorFileToUserFiles(fileId, dir, hash)
      if (error || !(await isThere())) throw new Error(`${hash} was not stored: ${error}`)
    }
    const error = thumb && (await files.writeFile(dir, hash + THUMB_SUFFIX, thumb))
    if (error) throw new Error(`The thumbnail of ${hash} was not stored: ${error}`)
  }
  return stored
}
