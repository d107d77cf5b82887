import { Environment } from 'src/core/environment'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'
import { sha256 } from 'src/core/bytes/sha256'
import { sliceBlobToChunks } from './bytes'
import { MediaWorker } from './media-worker'

const HASH_TIMEOUT_MS = 30_000
/** A worker that has read more is not kept. */
const LARGE = 25 * 1024 * 1024

/** Each holds one piece in memory. With three, reading costs no time of its own; a phone has no room for them. */
const idle = Array.from({ length: Environment.isMobileOs ? 1 : 3 }, () => new MediaWorker())
const queue: ((worker: MediaWorker) => void)[] = []

/**
 * Null when the digest takes too long. Large files are hashed in pieces of `FILE_CHUNK_SIZE`, see `mergeSha256Hashes`.
 * All pieces may be handed over at once: each waits for its turn, from which its time runs.
 */
export async function getSha256FromBlob(blob: Blob): Promise<string | null> {
  const worker = idle.pop() ?? (await new Promise<MediaWorker>(resolve => queue.push(resolve)))
  let isLate = false
  const timer = setTimeout(() => {
    isLate = true
    worker.stop('getSha256FromBlob TIMEOUT')
  }, HASH_TIMEOUT_MS)
  try {
    return await worker.run('hashBlob', blob)
  } catch (error) {
    if (!isLate) throw error
    console.info('getSha256FromBlob TIMEOUT')
    return null
  } finally {
    clearTimeout(timer)
    // Gives the memory back now, not when the browser finds time to: the next piece needs as much.
    if (blob.size > LARGE) worker.stop('getSha256FromBlob DONE')
    const next = queue.shift()
    if (next) next(worker)
    else idle.push(worker)
  }
}

/** Follows a file that arrives in segments; they are never all in memory. */
const follower = new MediaWorker()

export async function digestSegment(file: string, segment: number, data: ArrayBuffer): Promise<void> {
  await follower.run('digestSegment', { file, segment, data }).catch(() => undefined)
}

/** The name of the content that has gone by; null when that isn't all of it. */
export const endDigest = (file: string, size: number): Promise<string | null> =>
  follower.run('endDigest', { file, size }).catch(() => null)

export const getSha256FromString = (text: string): Promise<string> => sha256(text)

/** The name of a file's content: the digest of the joined digests of its pieces, also when there is only one. */
export const mergeSha256Hashes = (hashes: string[]): Promise<string> => sha256(hashes.join(''))

/** The name of a file's content, by which every device knows it; null when reading takes too long. */
export async function getContentHash(blob: Blob): Promise<string | null> {
  const hashes = await Promise.all(sliceBlobToChunks(blob, FILE_CHUNK_SIZE).map(getSha256FromBlob))
  return hashes.includes(null) ? null : mergeSha256Hashes(hashes as string[])
}
