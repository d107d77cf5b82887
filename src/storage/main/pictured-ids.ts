import { desktopApi } from 'src/core/desktop/desktop-api'
import { desktopBridge } from 'src/core/desktop/desktop-bridge'
import { orNothing } from 'src/core/failures/failures'
import type { FilesApi } from '../files-api'
import { listBelow } from '../list-below'

/** Everybody with a picture of their own or of the user's; nothing where that can't be told. */
export async function readPicturedIds(files: FilesApi): Promise<Set<string> | undefined> {
  if (files.getPicturedIds || !desktopBridge()) return files.getPicturedIds?.()
  // The shell has no call for it. Done here, since the app's start has no room for what only lists need.
  return orNothing(async () => {
    const read = (folder: string) => listBelow(desktopApi.files.getDirContent, undefined, files.userId, folder)
    const entries = await Promise.all(['avatars', 'localAvatars'].map(read))
    return new Set(entries.flat().map(({ name }) => name.trimEnd()))
  })
}
