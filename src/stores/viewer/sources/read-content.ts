import type { RemoteImage } from 'src/imaging/files/remote-image'
import { MediaService } from 'src/storage/media-service'
import type { SessionStore } from '../../session/session-store'
import type { ViewerSource } from './viewer-source'

const originOf = (url: string) => new URL(url, location.href).origin

/** The login goes to the server of the first image only, wherever an archive says that others lie. */
export const toRemoteImage = ({ srcAuth, srcs }: Pick<ViewerSource, 'srcAuth' | 'srcs'>, url: string): RemoteImage => ({
  url,
  authorization: srcAuth && originOf(url) === originOf(srcs[0] as string) ? srcAuth.basic : undefined,
})

/** All of a file that the browser itself can't show; null when it is gone. */
export async function readContent(
  { db }: Pick<SessionStore, 'db'>,
  { draftFile, srcs: [source] }: Pick<ViewerSource, 'draftFile' | 'srcs'>,
): Promise<Blob | null> {
  if (draftFile) return db.files.getEditorFile(draftFile)
  return typeof source === 'string' ? MediaService.getBlobFromUrl(source) : source
}
