import { MediaService } from 'src/storage/media-service'
import type { SessionStore } from '../session/session-store'
import type { ViewerSource } from './viewer-source'

/** All of a file that the browser itself can't show; null when it is gone. */
export async function readContent(
  { db }: Pick<SessionStore, 'db'>,
  { draftFile, srcs: [source] }: Pick<ViewerSource, 'draftFile' | 'srcs'>,
): Promise<Blob | null> {
  if (draftFile) return db.files.getEditorFile(draftFile)
  return typeof source === 'string' ? MediaService.getBlobFromUrl(source) : source
}
