import { KeyedQueue } from 'src/core/keyed-queue'
import { blobWork } from './blob-work'
import { segmentDigests } from './segment-digests'

/** What is in memory of a file while it is copied. */
const PIECE_SIZE = 4 * 1024 * 1024

/** What a worker can do with a file of the browser's private file system; a page can't. */
type SyncFile = {
  write(data: Uint8Array, options: { at: number }): number
  close(): void
}

const open = new Map<string, Promise<SyncFile>>()

async function openFile(folderName: string, name: string): Promise<SyncFile> {
  const root = await navigator.storage.getDirectory()
  const folder = await root.getDirectoryHandle(folderName, { create: true })
  const handle = await folder.getFileHandle(name, { create: true })
  return (handle as unknown as { createSyncAccessHandle(): Promise<SyncFile> }).createSyncAccessHandle()
}

type Piece = { folder: string; name: string; offset: number; data: Uint8Array<ArrayBuffer> }
type Segment = Piece & { segment: number }

const queue = new KeyedQueue()
/** Of segments that are done with; the next answer brings it back. */
const free: ArrayBuffer[] = []

async function write({ folder, name, offset, data }: Piece): Promise<void> {
  const opening = open.get(name) ?? openFile(folder, name)
  open.set(name, opening)
  const file = await opening.catch(error => {
    open.delete(name)
    throw error
  })
  if (file.write(data, { at: offset }) !== data.length) throw new Error('No space left')
}

async function close(name: string): Promise<void> {
  const file = await open.get(name)
  open.delete(name)
  file?.close()
}

export const receivedWork = {
  /** All of it goes through the same memory. Answers the name of the content, which would otherwise be read again. */
  async copyBlob({ folder, name, blob }: { folder: string; name: string; blob: Blob }): Promise<string | null> {
    let memory = new ArrayBuffer(PIECE_SIZE)
    try {
      for (let offset = 0, length = 0, segment = 0; offset < blob.size; offset += length, segment++) {
        ;[memory, length] = await blobWork.readBlob({ id: name, blob: offset ? undefined : blob, offset, memory })
        const data = new Uint8Array(memory, 0, length)
        await write({ folder, name, offset, data })
        await segmentDigests.digestSegment({ file: name, segment, data })
      }
      return await segmentDigests.endDigest({ file: name, size: blob.size })
    } finally {
      await blobWork.closeBlob({ id: name })
      await close(name)
    }
  },

  writeReceived(received: Segment): Promise<ArrayBuffer[]> {
    const { name, segment, data } = received
    const written = queue.run(name, () => write(received))
    const digest = async () => {
      await written
      await new Promise(resolve => setTimeout(resolve)) // the answer goes first: it lets the next segment come
      await segmentDigests.digestSegment({ file: name, segment, data })
      free.push(data.buffer)
    }
    queue.run(name, digest).catch(() => undefined)
    return written.then(() => free.splice(0))
  },

  /** In its turn: the last segment may still wait to be followed. */
  endReceivedDigest: (whole: { file: string; size: number }): Promise<string | null> =>
    queue.run(whole.file, () => segmentDigests.endDigest(whole)),

  /** From now on the page can read it. */
  closeReceived: ({ name }: { name: string }): Promise<void> => close(name),
}
