import { chmodSync, lstatSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'

const OTHERS = 0o077
/** Folders such as /tmp belong to everybody. */
const SHARED = 0o1000

/** Takes every right to a file, or a folder with all in it, from the computer's other users. */
export function closeToOthers(path: string) {
  const stat = lstatSync(path, { throwIfNoEntry: false })
  if (!stat || stat.isSymbolicLink()) return
  try {
    if (stat.mode & OTHERS) chmodSync(path, stat.mode & ~OTHERS)
    if (stat.isDirectory()) for (const name of readdirSync(path)) closeToOthers(join(path, name))
  } catch (error) {
    // It may have gone meanwhile.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT')
      console.warn(`Others on this computer may be able to read ${path}: ${(error as Error).message}`)
  }
}

/**
 * Provides a folder for the owner alone, and closes what stands in it under these names; anything else in it may be
 * somebody else's. What this process and its children make from now on is the owner's alone too.
 */
export function providePrivateFolder(path: string, names: string[]) {
  process.umask(OTHERS)
  mkdirSync(path, { recursive: true })
  const { mode } = statSync(path)
  if (!(mode & SHARED)) chmodSync(path, mode & ~OTHERS)
  for (const name of names) closeToOthers(join(path, name))
}
