import { Environment } from 'src/core/environment/environment'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'
import type { FilesApi, OnProgress } from './files-api'
import { isLasting } from './lasting-blobs'
import { fetchRange } from './media/addresses'
import { sliceBlobToChunks } from './media/bytes'
import { getSha256FromBlob, mergeSha256Hashes } from './media/digests'

/** Piece by piece where large files need it; the browser keeps whole ones. The error text is empty when all is there. */
export async function storeEditorFile(
  files: FilesApi,
  name: string,
  blob: Blob,
  onProgress?: OnProgress,
): Promise<string> {
  const isWhole = Environment.isWeb || blob.size <= FILE_CHUNK_SIZE
  const pieces = isWhole ? [blob] : sliceBlobToChunks(blob, FILE_CHUNK_SIZE)
  for (const [i, piece] of pieces.entries()) {
    const error = await files.writeEditorFileChunk(name, piece, !i, onProgress)
    if (error) return error
    onProgress?.(Math.min((i + 1) * FILE_CHUNK_SIZE, blob.size))
  }
  return ''
}

/**
 * What was stored: somebody may have changed the original since. Apps look at the original all the same, because their
 * copy would come into memory whole.
 */
export const readStoredFile = async (files: FilesApi, name: string, original: Blob): Promise<Blob> =>
  (Environment.isWeb && !isLasting(original) && (await files.getEditorFile(name))) || original

/** From elsewhere on this device: no more than a piece of it is in memory. Answers the name of the content. */
export async function copyToEditorFile(
  files: FilesApi,
  name: string,
  { url, size }: { url: string; size: number },
  onProgress: OnProgress,
): Promise<string> {
  const hashes: string[] = []
  for (let offset = 0; offset < size; offset += FILE_CHUNK_SIZE) {
    const piece = await fetchRange(url, offset, Math.min(size - offset, FILE_CHUNK_SIZE))
    const hash = piece && (await getSha256FromBlob(piece))
    if (!piece?.size || !hash) throw new Error('The file can no longer be read')
    const error = await files.writeEditorFileChunk(name, piece, !offset)
    if (error) throw new Error(error)
    hashes.push(hash)
    onProgress(offset + piece.size)
  }
  return mergeSha256Hashes(hashes)
}
