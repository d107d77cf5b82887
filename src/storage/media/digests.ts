import { Environment } from 'src/core/environment/environment'
import { TimeIsUp } from 'src/core/loading/work-beside'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'
import { sha256 } from 'src/core/bytes/sha256'
import { sliceBlobToChunks } from './bytes'
import { MediaWorker, MediaWorkers } from './media-worker'

const HASH_TIMEOUT_MS = 30_000
/** A worker that has read more is not kept. */
const LARGE = 25 * 1024 * 1024

/** Each holds one piece in memory. With three, reading costs no time of its own; a phone has no room for them. */
const workers = new MediaWorkers(Environment.isMobileOs ? 1 : 3)

/**
 * Null when the digest takes too long. Large files are hashed in pieces of `FILE_CHUNK_SIZE`, see `mergeSha256Hashes`.
 * All pieces may be handed over at once: each waits for its turn, from which its time runs.
 */
export const getSha256FromBlob = (blob: Blob): Promise<string | null> =>
  workers.lend(async worker => {
    try {
      return await worker.runWithin(HASH_TIMEOUT_MS, 'hashBlob', blob)
    } catch (error) {
      if (!(error instanceof TimeIsUp)) throw error
      console.info('getSha256FromBlob TIMEOUT')
      return null
    } finally {
      // Gives the memory back now, not when the browser finds time to: the next piece needs as much.
      if (blob.size > LARGE) worker.stop(new Error('Nobody waits for it'))
    }
  })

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
