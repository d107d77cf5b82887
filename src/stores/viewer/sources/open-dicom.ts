/*
 * Opens a series from one file, or gathers its files as blobs. `readDicomFiles` goes through
 * `openDicom` unless the source has `dicomWadoMetadata`; then it downloads each address itself.
 */
import { DICOM_MIME } from 'src/core/media/file-types'
import { fetchImage } from 'src/imaging/files/remote-image'
import { listFiles, openImage, type OpenedSeries, openSeries } from 'src/imaging/files/series-files'
import type { SessionStore } from '../../session/session-store'
import { readContent, toRemoteImage } from './read-content'
import type { ViewerSource } from './viewer-source'

type Session = Pick<SessionStore, 'db'>

/** `held`: the file, where somebody has it already. */
export async function openDicom(session: Session, source: ViewerSource, held?: Blob): Promise<OpenedSeries> {
  // A given `held` spares reading the content again. Null and an empty series both become errors
  // below, so a caller gets at least one file or a rejection.
  const content = held ?? (await readContent(session, source))
  if (!content) throw new Error('The file of a series is gone')
  const opened = source.type === DICOM_MIME ? openImage(content) : await openSeries(content)
  if (!opened.files.length) throw new Error('There is nothing in the archive of a series')
  return opened
}

/** All files of a series, in their order; those in an archive's server are fetched. */
export async function readDicomFiles(session: Session, source: ViewerSource): Promise<Blob[]> {
  if (!source.dicomWadoMetadata) return listFiles(await openDicom(session, source))
  const files = source.srcs.map(url => fetchImage(toRemoteImage(source, url as string)))
  // The blobs follow the order of `srcs`, not that in which the downloads end.
  return (await Promise.all(files)).map(file => new Blob([file]))
}
