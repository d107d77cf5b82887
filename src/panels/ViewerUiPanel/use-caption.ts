import { useSession } from 'src/components/contexts'
import { useTranslation } from 'src/components/UI/use-translation'
import { describeFileSize } from 'src/core/media/file-size'
import { formatDateTime } from 'src/core/language/formatters'
import { toLocalNoon, writeStoredTime } from 'src/core/time/stored-day'
import type { ImageFacts } from 'src/imaging/pixels/image-facts'
import type { ViewerSource } from 'src/stores/viewer/sources/viewer-source'

/** What a thumbnail says when somebody points at it: which series, or which file. */
export function useThumbnailText(source: ViewerSource): string {
  useTranslation() // sizes are written as the language has them
  const use24Hours = useSession().userSettingsStore.oUse24HourTime
  const { dicomMetadata: series, name, size, createdAt } = source
  const toTime = (timestamp: number | undefined) => timestamp && writeStoredTime(timestamp, use24Hours)
  const facts = series
    ? [series.modality, series.seriesDescription, toTime(series.seriesDate), series.seriesNumber]
    : [name, toTime(createdAt), describeFileSize(size)]
  return facts.filter(Boolean).join('\n')
}

export type Caption = {
  name: string
  /** Of a patient: who is looked for among others of the same name. */
  born?: string
  facts: string[]
}

/** Of a medical image whose it is, by its own file as soon as that is there; of any other file its name, date and size. */
export function useCaption(source: ViewerSource | null, image?: ImageFacts | null): Caption {
  useTranslation()
  if (!source) return { name: '', facts: [] }
  const { dicomMetadata, name, size, createdAt } = source
  const toDate = (timestamp: number) => formatDateTime({ timestamp, date: true, monthInNumber: true })
  if (dicomMetadata) {
    const { patientName: name = '', patientSex, patientBirthDate } = image ?? dicomMetadata
    const birth = patientBirthDate === undefined ? '' : toDate(toLocalNoon(patientBirthDate))
    return { name, born: [patientSex, birth].filter(Boolean).join(' - '), facts: [] }
  }
  return { name, facts: [toDate(createdAt), describeFileSize(size)] }
}
