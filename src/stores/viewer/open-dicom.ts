/*
 * Turns a viewer source into the files of its series by one of two routes: with
 * `dicomWadoMetadata` each address is downloaded as one image, otherwise a single file is opened
 * as an image or unpacked as an archive.
 */
import { DICOM_MIME } from 'src/core/media/file-types'
import { fetchImage } from 'src/imaging/remote-image'
import { openImage, openSeries, type SeriesFile } from 'src/imaging/series-files'
import type { SessionStore } from '../session/session-store'
import { readContent, toRemoteImage } from './read-content'
import type { ViewerSource } from './viewer-source'

/** The files of a series, in their order; those in an archive's server are fetched. */
export async function openDicom(
  session: Pick<SessionStore, 'db'>,
  source: ViewerSource,
  held?: Blob,
): Promise<SeriesFile[]> {
  if (source.dicomWadoMetadata) {
    const images = source.srcs.map(url => fetchImage(toRemoteImage(source, url as string)))
    // `Promise.all` keeps the order of `srcs` whichever download ends first, and one failure
    // rejects the series.
    return (await Promise.all(images)).map(image => ({ content: new Blob([image]), frames: 1 }))
  }
  const content = held ?? (await readContent(session, source))
  if (!content) throw new Error('The file of a series is gone')
  const files = await (source.type === DICOM_MIME ? openImage(content) : openSeries(content))
  if (!files.length) throw new Error('There is nothing in the archive of a series')
  return files
}
