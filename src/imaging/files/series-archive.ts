import { DICOM_ZIP_MIME } from 'src/core/media/file-types'
import { receivedFiles } from 'src/storage/received-files'
import { getArchiveFolders } from './archive-names'
import { composePlainArchive } from './plain-archive'
import type { Series } from './series'

/** A series as it is sent: its images in their order, "0.DCM", "1.DCM" and so on, by which the receiver checks it. */
export function composeSeriesArchive(series: Series, modalities: readonly string[], use24Hours: boolean): Blob {
  const folders = getArchiveFolders(series, modalities, use24Hours)
  const images = series.map(({ content, crc }, i) => ({ name: `${folders.at(-1)}${i}.DCM`, content, crc }))
  const archive = composePlainArchive([...folders.map(name => ({ name })), ...images], DICOM_ZIP_MIME)
  const places = series.map(({ storedIn }) => storedIn)
  if (places.every(place => place !== undefined)) receivedFiles.setPlace(archive, [...new Set(places)])
  return archive
}
