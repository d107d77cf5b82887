import type { IHasher } from 'hash-wasm'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { sha256 } from 'src/core/bytes/sha256'

type Digest = { hasher: IHasher; count: number; size: number; pieces: string[] }
type Segment = { file: string; segment: number; data: BufferSource }

const digests = new Map<string, Digest>()
/** Nobody waits for one segment before the next one comes. */
const queue = new KeyedQueue()

async function follow({ file, segment, data }: Segment): Promise<void> {
  if (!segment) {
    const { createSHA256 } = await import('hash-wasm')
    digests.set(file, { hasher: (await createSHA256()).init(), count: 0, size: 0, pieces: [] })
  }
  const digest = digests.get(file)
  if (digest?.count !== segment) return void digests.delete(file)
  digest.hasher.update(data instanceof ArrayBuffer ? new Uint8Array(data) : (data as Uint8Array))
  digest.count++
  digest.size += data.byteLength
  if (!digest.size || digest.size % FILE_CHUNK_SIZE) return
  digest.pieces.push(digest.hasher.digest())
  digest.hasher.init()
}

async function end({ file, size }: { file: string; size: number }): Promise<string | null> {
  const digest = digests.get(file)
  digests.delete(file)
  if (digest?.size !== size) return null
  if (size % FILE_CHUNK_SIZE) digest.pieces.push(digest.hasher.digest())
  return sha256(digest.pieces.join(''))
}

/** Names the content of a file while it arrives, so that it needn't be read again. */
export const segmentDigests = {
  /** One that doesn't go on where the last one ended leaves the file without a digest. */
  digestSegment: (segment: Segment) => queue.run(segment.file, () => follow(segment)),
  /** Null when not all of the file went through here. */
  endDigest: (whole: { file: string; size: number }) => queue.run(whole.file, () => end(whole)),
}
