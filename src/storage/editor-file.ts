import { Environment } from 'src/core/environment'
import { FILE_CHUNK_SIZE } from 'src/core/media/file-types'
import type { FilesApi, OnProgress } from './files-api'
import { isLasting } from './lasting-blobs'
import { sliceBlobToChunks } from './media/bytes'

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
