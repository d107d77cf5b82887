import { joinBuffers } from 'src/core/join-buffers'
import { KeyedQueue } from 'src/core/keyed-queue'
import { segmentDigests } from './segment-digests'

/** What a worker can do with a file of the browser's private file system; a page can't. */
type SyncFile = {
  write(data: Uint8Array, options: { at: number }): number
  flush(): void
  close(): void
}

const open = new Map<string, Promise<SyncFile>>()

async function openFile(folderName: string, name: string): Promise<SyncFile> {
  const root = await navigator.storage.getDirectory()
  const folder = await root.getDirectoryHandle(folderName, { create: true })
  const handle = await folder.getFileHandle(name, { create: true })
  return (handle as unknown as { createSyncAccessHandle(): Promise<SyncFile> }).createSyncAccessHandle()
}

type Segment = { folder: string; name: string; segment: number; offset: number; parts: ArrayBuffer[] }

/** One after the other: they share the memory in which a segment is put together. */
const queue = new KeyedQueue()
const memory = new Uint8Array(1_048_576)

async function write({ folder, name, offset, parts }: Segment): Promise<Uint8Array<ArrayBuffer>> {
  const opening = open.get(name) ?? openFile(folder, name)
  open.set(name, opening)
  const file = await opening.catch(error => {
    open.delete(name)
    throw error
  })
  const data = joinBuffers(parts, memory)
  if (file.write(data, { at: offset }) !== data.length) throw new Error('No space left')
  return data
}

export const receivedWork = {
  writeReceived(segment: Segment): Promise<void> {
    const written = queue.run('', () => write(segment))
    const digest = async () => {
      const data = await written
      await new Promise(resolve => setTimeout(resolve)) // the answer goes first: it lets the next segment come
      await segmentDigests.digestSegment({ file: segment.name, segment: segment.segment, data })
    }
    queue.run('', digest).catch(() => undefined)
    return written.then(() => undefined)
  },

  /** From now on the page can read it. */
  async closeReceived({ name }: { name: string }): Promise<void> {
    const file = await open.get(name)
    open.delete(name)
    file?.flush()
    file?.close()
  },
}
