import { KeyedQueue } from 'src/core/keyed-queue'
import { segmentDigests } from './segment-digests'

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

type Segment = { folder: string; name: string; segment: number; offset: number; data: Uint8Array<ArrayBuffer> }

const queue = new KeyedQueue()
/** Of segments that are done with; the next answer brings it back. */
const free: ArrayBuffer[] = []

async function write({ folder, name, offset, data }: Segment): Promise<void> {
  const opening = open.get(name) ?? openFile(folder, name)
  open.set(name, opening)
  const file = await opening.catch(error => {
    open.delete(name)
    throw error
  })
  if (file.write(data, { at: offset }) !== data.length) throw new Error('No space left')
}

export const receivedWork = {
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
  async closeReceived({ name }: { name: string }): Promise<void> {
    const file = await open.get(name)
    open.delete(name)
    file?.close()
  },
}
