import { writeDate } from 'src/core/time/date-text'
import { THUMB_SUFFIX } from 'src/core/media/file-types'
import type { FilesApi } from 'src/storage/files-api'
import { sliceArrayToChunks } from 'src/storage/media/bytes'
import type { FileContent, FileMetadata, QmailFiles } from './qmail-files'

export const getTodayFilesDirName = (): string => writeDate(new Date())

type Files = Pick<FilesApi, 'copyEditorFileToUserFiles' | 'isFileExist' | 'writeFile'>

/** The content of a file did not get to where its message needs it. */
export class ContentError extends Error {
  constructor(
    readonly fileName: string,
    reason: string,
  ) {
    super(reason)
  }
}

/** Fails unless everything lies where the rows of the message will look for it; the result names the directories. */
export async function storeContents(
  files: Files,
  { fileIdToMetadata, hashToFileContent }: QmailFiles,
): Promise<Map<string, FileMetadata & { dir: string }>> {
  const today = getTodayFilesDirName()
  const dirs = new Map(Array.from(fileIdToMetadata.values(), ({ hash, dir }) => [hash, dir]))
  const names = new Map(Array.from(fileIdToMetadata.values(), ({ hash, name }) => [hash, name]))
  const fail = (hash: string, reason: string) => {
    throw new ContentError(names.get(hash) ?? hash, reason)
  }
  const store = async ([hash, { fileId, thumb }]: [string, FileContent]) => {
    const knownDir = dirs.get(hash)
    const dir = knownDir ?? today
    // A row may name a directory long before the content arrives in it.
    if (!knownDir || !(await files.isFileExist(dir, hash))) {
      const error = await files.copyEditorFileToUserFiles(fileId, dir, hash)
      if (error) fail(hash, `${hash} was not stored: ${error}`)
    }
    const error = thumb && (await files.writeFile(dir, hash + THUMB_SUFFIX, thumb))
    if (error) fail(hash, `The thumbnail of ${hash} was not stored: ${error}`)
  }
  for (const group of sliceArrayToChunks([...hashToFileContent])) await Promise.all(group.map(store))
  // Last: a message that had the content before may have been deleted meanwhile, and its copy with it.
  for (const hash of hashToFileContent.keys()) {
    if (!(await files.isFileExist(dirs.get(hash) ?? today, hash))) fail(hash, `${hash} is not there`)
  }
  return new Map(Array.from(fileIdToMetadata, ([id, file]) => [id, { ...file, dir: file.dir ?? today }]))
}
