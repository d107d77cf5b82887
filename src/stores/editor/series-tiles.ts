import type { ErrorEntry } from 'src/core/failures/error-queues'
import { readSeriesKey } from 'src/imaging/files/series-key'
import { getMediaElementsFromHtml } from './draft-html'
import type { UrlToFileInput } from './file-input'

const getSeriesTiles = (html: string) =>
  getMediaElementsFromHtml(html).mediaElements.filter(({ dataset }) => dataset.dicom === 'true')

/** Whose images stand in a message. There are several only after something was pasted, or a deletion undone. */
export function getDraftPatients(html: string): string[] {
  const keys = getSeriesTiles(html).map(({ dataset }) => readSeriesKey(dataset.url ?? '')?.patientId)
  return [...new Set(keys.filter(id => id !== undefined))]
}

/** Why a message can't be sent with these series, if so: nobody may get images of two patients, or tiles without them. */
export function findSeriesFault(html: string, files: UrlToFileInput): ErrorEntry | null {
  const lost = getSeriesTiles(html).find(({ dataset }) => !files.has(dataset.url ?? ''))
  if (lost) return { message: 'flash.errors.images_gone', options: { name: lost.dataset.name } }
  return getDraftPatients(html).length > 1 ? { message: 'flash.errors.only_one_patient_allowed' } : null
}
