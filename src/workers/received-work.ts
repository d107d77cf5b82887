import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { blobWork } from './blob-work'
import { areFilesOnDisk, closePrivateFile, type PrivatePiece, writePrivateFile } from './private-file'
import { segmentDigests } from './segment-digests'

/** What is in memory of a file while it is copied. */
const PIECE_SIZE = 4 * 1024 * 1024

/** `teller` hears how many bytes are written. */
type Copy = { folder: string; name: string; blob: Blob; teller: MessagePort }
type Segment = PrivatePiece & { segment: number }

const queue = new KeyedQueue()
/** Of segments that are done with; the next answer brings it back. */
const free: ArrayBuffer[] = []

export const receivedWork = {
  areFilesOnDisk,

  /** All of it goes through the same memory. Answers the name of the content, which would otherwise be read again. */
  async copyBlob({ folder, name, blob, teller }: Copy): Promise<string | null> {
    let memory = new ArrayBuffer(PIECE_SIZE)
    try {
      for (let offset = 0, length = 0, segment = 0; offset < blob.size; offset += length, segment++) {
        ;[memory, length] = await blobWork.readBlob({ id: name, blob: offset ? undefined : blob, offset, memory })
        const data = new Uint8Array(memory, 0, length)
        await writePrivateFile({ folder, name, offset, data })
        await segmentDigests.digestSegment({ file: name, segment, data })
        teller.postMessage(offset + length)
      }
      return await segmentDigests.endDigest({ file: name, size: blob.size })
    } finally {
      await blobWork.closeBlob({ id: name })
      await closePrivateFile(name)
    }
  },

  writeReceived(received: Segment): Promise<ArrayBuffer[]> {
    const { name, segment, data } = received
    const written = queue.run(name, () => writePrivateFile(received))
    const digest = async () => {
      await written
      await new Promise(resolve => setTimeout(resolve)) // the answer goes first: the line may wait for it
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
  closeReceived: ({ name }: { name: string }): Promise<void> => closePrivateFile(name),
}
