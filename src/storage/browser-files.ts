import { Directory, Encoding, Filesystem } from '@capacitor/filesystem'
import type { OnProgress } from './files-api'
import { isLasting } from './lasting-blobs'
import { createBlobAddress } from './media/blob-addresses'
import { isFile, sliceBlobToChunks } from './media/bytes'
import type { PlatformFiles } from './platform-files'
import { receivedFiles } from './received-files'
import { type SegmentStore, segmentsInFolders } from './segments'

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

/** What lies in the private file system has a place among the others too. */
async function putBeside(path: string, bring: () => unknown) {
  await put(path, new Blob())
  try {
    await bring()
  } catch (error) {
    await Filesystem.deleteFile({ path, directory })
    throw error
  }
}

async function read(path: string) {
  const received = receivedFiles.read(path)
  if (received) return received
  const { data } = await Filesystem.readFile({ path, directory })
  return typeof data === 'string' ? new Blob([data]) : data
}

/** For browsers without a private file system. */
const inFolders = segmentsInFolders({
  write: (path, data) => put(path, new Blob([data])),
  join: async (paths, target, type) => put(target, new Blob(await Promise.all(paths.map(read)), { type })),
})

const segments: SegmentStore = {
  write: async (path, segment, data) =>
    ((await receivedFiles.isSupported()) ? receivedFiles : inFolders).write(path, segment, data),
  getHash: (path, size) => (receivedFiles.count(path) ? receivedFiles : inFolders).getHash(path, size),
  count: async path => receivedFiles.count(path) || inFolders.count(path),
  async join(path, target, type) {
    if (!receivedFiles.count(path)) return inFolders.join(path, target, type)
    await putBeside(target, () => receivedFiles.join(path, target, type))
  },
  async delete(path) {
    await ((await receivedFiles.isSupported()) ? receivedFiles : inFolders).delete(path)
  },
}

/** What a browser keeps in its database rather than in its file system. */
const SMALL = 8 * 1024 * 1024
/** Of a message being written: what is about as large as a scaled photo stays in memory until it is sent. */
const TINY = 2 * 1024 * 1024

const takeBytes = async (file: Blob) =>
  isLasting(file) ? file : new Blob([await file.arrayBuffer()], { type: file.type })

/** A file that somebody has chosen is a mere reference to theirs, which they may change or delete: its bytes are taken. */
async function copyIn(path: string, file: Blob, onProgress?: OnProgress) {
  if (receivedFiles.hasPlace(file)) return putBeside(path, () => receivedFiles.adopt(path, file))
  if (file.size <= SMALL) {
    await put(path, await takeBytes(file))
    return receivedFiles.delete(path)
  }
  if (await receivedFiles.isSupported()) return putBeside(path, () => receivedFiles.copy(file, path, onProgress))
  const draft = `${path}.part`
  try {
    const pieces = sliceBlobToChunks(file, SMALL)
    for (const [i, piece] of pieces.entries()) {
      await inFolders.write(draft, i, await piece.arrayBuffer())
      onProgress?.(i * SMALL + piece.size)
    }
    await inFolders.join(draft, path, file.type)
  } catch (error) {
    await inFolders.delete(draft)
    throw error
  }
}

/** The browser's own database, and its private file system for what is large or arrives from other devices. */
export const browserFiles: PlatformFiles = {
  async write(path, blob) {
    if (isFile(blob)) return copyIn(path, blob)
    await put(path, blob)
    await receivedFiles.delete(path)
  },
  writeText: put,
  async writeChunk(path, blob, _, onProgress) {
    if (blob.size > TINY || receivedFiles.hasPlace(blob)) return copyIn(path, blob, onProgress)
    const content = await takeBytes(blob)
    await receivedFiles.delete(path)
    receivedFiles.keepInMemory(path, content)
  },
  read,
  getUrl: async path => createBlobAddress(await read(path)),
  async copy(from, to) {
    if (!receivedFiles.isShareable(from)) return put(to, await read(from))
    await putBeside(to, () => receivedFiles.share(from, to))
  },
  async delete(path) {
    await receivedFiles.delete(path)
    await Filesystem.deleteFile({ path, directory })
  },
  segments,
}

/** With everything in it. */
export async function deleteBrowserDir(path: string): Promise<void> {
  await receivedFiles.deleteBelow(path)
  await Filesystem.rmdir({ path, directory, recursive: true })
}
