import { Directory, Encoding, Filesystem } from '@capacitor/filesystem'
import type { PlatformFiles } from './platform-files'

const directory = Directory.Library
const DIRECTORY_RACE = 'Current directory does already exist.'
const MAX_TRIES = 10

/** The store has two ways of losing a file while reporting success or a harmless error; both are caught here. */
async function put(path: string, data: Blob | string) {
  const startedAt = Date.now()
  const encoding = typeof data === 'string' ? Encoding.UTF8 : undefined
  for (let tries = 1; ; tries++) {
    try {
      await Filesystem.writeFile({ path, directory, data, encoding, recursive: true })
      break
    } catch (error) {
      // Another write made the same parent directory first, and nothing was written.
      if (tries === MAX_TRIES || (error as Error).message !== DIRECTORY_RACE) throw error
    }
  }
  // With the disk full the write is undone after it was answered: what was there before is there again.
  const { size, mtime } = await Filesystem.stat({ path, directory }).catch(() => ({ size: -1, mtime: 0 }))
  if (size !== (typeof data === 'string' ? data.length : data.size) || (mtime ?? 0) < startedAt) {
    throw new Error('File was not stored')
  }
}

async function read(path: string) {
  const { data } = await Filesystem.readFile({ path, directory })
  return typeof data === 'string' ? new Blob([data]) : data
}

/** Whole blobs in the browser's own database. */
export const browserFiles: PlatformFiles = {
  write: put,
  writeText: put,
  writeSegment: (path, data) => put(path, new Blob([data])),
  writeChunk: put,
  read,
  getUrl: async path => URL.createObjectURL(await read(path)),
  join: async (paths, target, type) => put(target, new Blob(await Promise.all(paths.map(read)), { type })),
  copy: async (from, to) => put(to, await read(from)),
}
