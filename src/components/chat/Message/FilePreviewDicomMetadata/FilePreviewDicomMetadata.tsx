/*
 * Writes the facts of a medical series over its tile: the patient on one side, the series on the
 * other. All of it comes from the metadata of the file in context, while the font size and the
 * form of the time follow the stores and are drawn anew when these change.
 */
import { observer } from 'mobx-react-lite'
import { useMessageFile, useSession } from 'src/components/contexts'
import text from 'src/components/UI/theme/text.module.css'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import { formatDateTime } from 'src/core/language/formatters'
import { toLocalNoon, writeStoredTime } from 'src/core/time/stored-day'
import styles from './FilePreviewDicomMetadata.module.css'

const formatDate = (timestamp: number) => formatDateTime({ timestamp, date: true, monthInNumber: true })

/** Whose images a series shows, and which. */
export const FilePreviewDicomMetadata = observer(function FilePreviewDicomMetadata() {
  const { editorStore, userSettingsStore } = useSession()
  const series = useMessageFile().data.dicomMetadata
  // Files without such metadata get nothing here, not even an empty frame.
  if (!series) return null
  const { patientBirthDate, patientSex, seriesDate } = series
  // A report goes without the study's description, the series' description and the count.
  const isReport = series.sopClassType === SopClassType.SR
  const use24Hours = userSettingsStore.oUse24HourTime
  // Compared with undefined because 0 is a valid timestamp. Without a date this is false and is
  // filtered out below, so that a patient of unknown sex and birth is described by "O" alone.
  const born = patientBirthDate !== undefined && formatDate(toLocalNoon(patientBirthDate))
  return (
    <span className={styles.facts} style={{ fontSize: editorStore._editorDicomStore.cThumbMetadataPreviewFontSize }}>
      <span className={styles.patient}>
        <b className={text.cut}>{series.patientName}</b>
        <span className={text.cut}>{[patientSex || 'O', born].filter(Boolean).join(' - ')}</span>
        {!isReport && <span className={text.cut}>{series.studyDescription}</span>}
      </span>
      <span className={styles.series}>
        {seriesDate !== undefined && <span className={text.cut}>{writeStoredTime(seriesDate, use24Hours)}</span>}
        {!isReport && (
          <span className={styles.last}>
            <span className={text.cut}>{series.seriesDescription}</span>
            <b>{series.seriesLength}</b>
          </span>
        )}
      </span>
    </span>
  )
})
