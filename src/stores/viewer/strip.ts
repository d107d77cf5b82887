import { SortedThumbType, ViewerSourceOrigin, ViewMode } from 'src/core/viewer/viewer-sources'
import type { DicomMetadata } from 'src/storage/records'
import type { ShownSource } from './viewer-source'

/** An entry of the strip: a source, or the head of a study with the study's id. */
export type SortedThumb = {
  type: SortedThumbType
  id: string
  study?: DicomMetadata
}

type Listed = Pick<ShownSource, 'id' | 'viewMode' | 'dicomMetadata'>
type Entry = { id: string; metadata: DicomMetadata }

const STUDY_MODES: readonly ViewMode[] = [ViewMode.Dicom, ViewMode.DicomBiPlane, ViewMode.DicomPdf, ViewMode.DicomSr]

/** Newest first; what has no date keeps its place. */
const byDate = (a: number | undefined, b: number | undefined) => (a && b ? b - a : 0)

function groupBy<T>(items: T[], keyOf: (item: T) => string): T[][] {
  const groups = new Map<string, T[]>()
  for (const item of items) groups.set(keyOf(item), [...(groups.get(keyOf(item)) ?? []), item])
  return [...groups.values()]
}

/** The order of the strip: studies with their series, then all other files as they came. */
export function sortThumbs(sources: readonly Listed[], place: ViewerSourceOrigin): SortedThumb[] {
  const others: SortedThumb[] = []
  const medical: Entry[] = []
  for (const { id, dicomMetadata: metadata, viewMode } of sources) {
    if (metadata && STUDY_MODES.includes(viewMode)) medical.push({ id, metadata })
    else others.push({ type: SortedThumbType.Default, id })
  }
  const studies = groupBy(medical, ({ metadata }) => metadata.studyId)
  // A study list has its own order.
  if (place !== ViewerSourceOrigin.Wado) {
    studies.sort(([a], [b]) => byDate(a.metadata.studyDate, b.metadata.studyDate))
  }
  const thumbs = studies.flatMap(study => {
    const series = groupBy(study, ({ metadata }) => metadata.seriesId).map(([first]) => first)
    series.sort((a, b) => byDate(a.metadata.seriesDate, b.metadata.seriesDate))
    const { metadata } = study[0]
    return [
      { type: SortedThumbType.Study, id: metadata.studyId, study: metadata },
      ...series.map(({ id }) => ({ type: SortedThumbType.Series, id })),
    ]
  })
  return [...thumbs, ...others]
}

/** The sources in the order of the strip, without the heads of studies. */
export const getSourceOrder = (thumbs: readonly SortedThumb[]) =>
  thumbs.filter(({ type }) => type !== SortedThumbType.Study).map(({ id }) => id)
