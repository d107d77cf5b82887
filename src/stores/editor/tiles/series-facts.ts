/*
 * Chooses and words the texts that are laid over the picture of a medical series, and the size of
 * their letters. The facts come in two groups, the patient's and the series' own, and each group
 * becomes a container in the tile. Empty texts are dropped here, so the tile needs no checks of
 * its own, but a group may end up with nothing in it.
 */
import { GridLayout, GridSize } from 'src/core/media/file-types'
import { formatDateTime } from 'src/core/language/formatters'
import { toLocalNoon, writeStoredTime } from 'src/core/time/stored-day'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import type { DicomMetadata } from 'src/storage/records'

export const SERIES_FACTS = 'dicomMetadataContainer'
/** Tells how many images a series has. */
export const SERIES_LENGTH = 'indicator'

/** In pixels, 0 for none: small tiles have no room for a text that can be read. */
const FACTS_FONT_SIZES: Readonly<Record<GridLayout, Record<GridSize, number>>> = {
  [GridLayout.Square]: { [GridSize.Large]: 14, [GridSize.Medium]: 10, [GridSize.Small]: 8 },
  [GridLayout.Landscape]: { [GridSize.Large]: 16, [GridSize.Medium]: 9, [GridSize.Small]: 0 },
  [GridLayout.Portrait]: { [GridSize.Large]: 14, [GridSize.Medium]: 10, [GridSize.Small]: 0 },
}
/**
 * Asked both when a tile is made and when it is resized, so the two agree: medium landscape gives
 * 9, small landscape 0.
 */
export const getFactsFontSize = (layout: GridLayout, size: GridSize): number => FACTS_FONT_SIZES[layout][size]

type Fact = { text: string; className?: string }

const writeDay = (timestamp: number) => formatDateTime({ timestamp, date: true, monthInNumber: true })

/** What stands on a series' tile: whose it is, and below that which one. */
export function listSeriesFacts(series: DicomMetadata, use24Hours: boolean): [patient: Fact[], series: Fact[]] {
  // The dates below are compared with undefined and not merely tested for truth, because 0 is a
  // valid time: the start of 1970.
  const { patientName, patientSex, patientBirthDate, seriesDate: timestamp, seriesLength } = series
  const isReport = series.sopClassType === SopClassType.SR
  const birth = patientBirthDate === undefined ? '' : writeDay(toLocalNoon(patientBirthDate))
  const time = timestamp === undefined ? '' : writeStoredTime(timestamp, use24Hours)
  const images: Fact[] = [
    { text: series.seriesDescription ?? '', className: 'dicomSeriesDescription' },
    { text: String(seriesLength), className: SERIES_LENGTH },
  ]
  const study: Fact = { text: series.studyDescription ?? '', className: 'dicomStudyDescription' }
  // Blank parts go before joining, so the dash stands only between two values: "F - 02.11.1961",
  // or just "F" without a birth date.
  const patient: Fact[] = [
    { text: patientName ?? '', className: 'dicomPatientName' },
    { text: [patientSex, birth].filter(Boolean).join(' - ') },
  ]
  const isThere = ({ text }: Fact) => text !== ''
  // A report keeps the patient's name, sex and birth date, and its time. If it has no date, the
  // second group is empty.
  return [
    [...patient, ...(isReport ? [] : [study])].filter(isThere),
    [{ text: time }, ...(isReport ? [] : images)].filter(isThere),
  ]
}
