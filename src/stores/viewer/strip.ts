import { BiPlaneImageType, SortedThumbType, ViewerSourceOrigin, ViewMode } from 'src/core/viewer/viewer-sources'
import type { Plane } from 'src/imaging/files/planes'
import type { DicomMetadata } from 'src/storage/records'
import type { ShownSource } from './sources/viewer-source'

/** An entry of the strip: a source, or the head of a study with the study's id. */
export type SortedThumb = {
  type: SortedThumbType
  id: string
  study?: DicomMetadata
  /** Which of two views it is. */
  imageType?: BiPlaneImageType
}

type Listed = Pick<ShownSource, 'id' | 'viewMode' | 'dicomMetadata'> & { store: { oPlane?: Plane | null } | null }
type Entry = { id: string; metadata: DicomMetadata; viewMode: ViewMode; plane?: Plane | null }

const STUDY_MODES: readonly ViewMode[] = [ViewMode.Dicom, ViewMode.DicomBiPlane, ViewMode.DicomPdf, ViewMode.DicomSr]

/** Newest first; what has no date keeps its place. */
const byDate = (a: number | undefined, b: number | undefined) => (a && b ? b - a : 0)

function groupBy<T>(items: T[], keyOf: (item: T) => string): T[][] {
  const groups = new Map<string, T[]>()
  for (const item of items) groups.set(keyOf(item), [...(groups.get(keyOf(item)) ?? []), item])
  return [...groups.values()]
}

const isB = ({ imageType }: Plane) => Number(imageType === BiPlaneImageType.B)
/** Before all that have a date. */
const getAge = ({ createdAt = Number.NEGATIVE_INFINITY }: Plane) => createdAt

/** Each view is followed by the one that was taken with it, the newest first; then come those that stand for themselves. */
function pairPlanes(series: readonly Entry[]): SortedThumb[] {
  const planes = series.flatMap(({ id, plane }) => (plane ? { id, ...plane } : []))
  planes.sort((a, b) => isB(a) - isB(b) || getAge(b) - getAge(a) || 0)
  const paired = planes.flatMap(plane => [
    plane,
    ...planes.filter(other => other.sopInstanceId === plane.referencedSopInstanceId),
  ])
  const single = series.filter(({ plane }) => !plane).map(({ id }) => ({ id, imageType: undefined }))
  const ids = new Map([...paired, ...single].map(({ id, imageType }) => [id, imageType]))
  return Array.from(ids, ([id, imageType]) => ({ type: SortedThumbType.DicomBiPlane, id, imageType }))
}

const listSeries = (series: readonly Entry[]): SortedThumb[] =>
  series[0].viewMode === ViewMode.DicomBiPlane
    ? pairPlanes(series)
    : [{ type: SortedThumbType.Series, id: series[0].id }]

/** The order of the strip: studies with their series, then all other files as they came. */
export function sortThumbs(sources: readonly Listed[], place: ViewerSourceOrigin): SortedThumb[] {
  const others: SortedThumb[] = []
  const medical: Entry[] = []
  for (const { id, dicomMetadata: metadata, viewMode, store } of sources) {
    if (metadata && STUDY_MODES.includes(viewMode)) medical.push({ id, metadata, viewMode, plane: store?.oPlane })
    else others.push({ type: SortedThumbType.Default, id })
  }
  const studies = groupBy(medical, ({ metadata }) => metadata.studyId)
  // A study list has its own order.
  if (place !== ViewerSourceOrigin.Wado) {
    studies.sort(([a], [b]) => byDate(a.metadata.studyDate, b.metadata.studyDate))
  }
  const thumbs = studies.flatMap(study => {
    const series = groupBy(study, ({ metadata }) => metadata.seriesId)
    series.sort(([a], [b]) => byDate(a.metadata.seriesDate, b.metadata.seriesDate))
    const { metadata } = study[0]
    return [{ type: SortedThumbType.Study, id: metadata.studyId, study: metadata }, ...series.flatMap(listSeries)]
  })
  return [...thumbs, ...others]
}

/** The sources in the order of the strip, without the heads of studies. */
export const getSourceOrder = (thumbs: readonly SortedThumb[]) =>
  thumbs.filter(({ type }) => type !== SortedThumbType.Study).map(({ id }) => id)
