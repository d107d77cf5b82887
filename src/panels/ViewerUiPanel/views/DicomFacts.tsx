/*
 * Lays the text over a medical image: patient and study, zoom, date and position, grey window, and
 * the letters at its sides. Patient data and the date come from the facts of the image when there
 * are some, otherwise from the metadata of the source; study, series and institution come from the
 * metadata. The time format follows the user's setting, and a value that is missing leaves its
 * place empty.
 */
import { labelled } from 'src/core/language/i18n'
import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { useTranslation } from 'src/components/UI/use-translation'
import { formatDateTime } from 'src/core/language/formatters'
import { hasTimeOfDay, toLocalNoon } from 'src/core/time/stored-day'
import type { ImageFacts } from 'src/imaging/pixels/image-facts'
import type { View } from 'src/imaging/pixels/looks'
import type { ShownSource } from 'src/stores/viewer/sources/viewer-source'
import styles from './DicomFacts.module.css'

type Props = { source: ShownSource; image: ImageFacts | null; index: number; count: number; view: View | null }

/**
 * Leaves out undefined and empty facts together with their dash: join(undefined, 'M') gives 'M'.
 */
const join = (...facts: (string | undefined)[]) => facts.filter(Boolean).join(' - ')

/** Whose image it is, when it was taken, and which one of how many. */
export const DicomFacts = observer(function DicomFacts({ source, image, index, count, view }: Props) {
  const t = useTranslation()
  const use24Hours = useSession().userSettingsStore.oUse24HourTime
  const facts = source.dicomMetadata
  // One whole object is chosen, not field by field: a name that the image lacks is not filled in
  // from the metadata.
  const { patientName, patientSex, patientBirthDate: born } = image ?? facts ?? {}
  const toDate = (timestamp: number | undefined, time: boolean) =>
    timestamp === undefined
      ? undefined
      : formatDateTime({ timestamp, date: true, monthInNumber: true, time, seconds: time, use24Hours })
  // The 0 serves the check for a time of day alone. The timestamp itself stays undefined, so a
  // series without a date shows none instead of 1970.
  const taken = image
    ? image.seriesTime
    : { timestamp: facts?.seriesDate, showTime: hasTimeOfDay(facts?.seriesDate ?? 0) }
  return (
    <div className={styles.facts}>
      <div>
        <b>{patientName}</b>
        <span>{join(toDate(born === undefined ? born : toLocalNoon(born), false), patientSex)}</span>
        <span>{facts?.studyDescription}</span>
      </div>
      <div>
        <span>{facts?.institutionName}</span>
        <span>{view && labelled(t('content.labels.zoom'), `${view.zoom}%`)}</span>
      </div>
      <div>
        {source.store?.oPlane && <span data-kept>BiPlane {source.store.oPlane.imageType}</span>}
        <span data-kept>{join(facts?.modality, toDate(taken?.timestamp, taken?.showTime ?? false))}</span>
        <span>{facts?.seriesDescription}</span>
        <b data-position>
          {facts?.seriesNumber && `${facts.seriesNumber} - `}
          {index + 1} <small>of {count}</small>
        </b>
      </div>
      <div>
        <span data-kept>{view?.window && `W: ${view.window.width}`}</span>
        <span data-kept>{view?.window && `C: ${view.window.center}`}</span>
      </div>
      {view?.sides &&
        Object.entries(view.sides).map(([side, letter]) => (
          <b key={side} data-side={side}>
            {letter}
          </b>
        ))}
    </div>
  )
})
