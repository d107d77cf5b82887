import type { DataSet, Element } from 'dicom-parser'
import { DICOM_TAGS } from './dicom-tags'
import { countFrames } from './frame-count'

/**
 * Files tell where each packed frame begins, some of them wrongly: another frame would be shown for it. What can't be right
 * is forgotten, and what isn't needed; the pieces tell by themselves then.
 */
function forgetWrongPlaces(dataset: DataSet, frames: number) {
  const pixels = dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]
  const { fragments = [], basicOffsetTable: places = [] } = pixels ?? {}
  if (!places.length) return
  const starts = new Set(fragments.map(({ offset }) => offset))
  const isRight = places.length === frames && places.every((place, i) => starts.has(place) && !(place <= places[i - 1]))
  if (fragments.length === frames || !isRight) pixels.basicOffsetTable = []
}

/** What is said of all frames, and of each by itself. */
const [SHARED, OF_FRAMES] = ['x52009229', 'x52009230']
const NOTHING = { dataSet: { elements: {} } } as Element

/** The toolkit takes for granted that something is said, and of every frame. */
function fillGroups({ elements }: DataSet, frames: number) {
  for (const tag of [SHARED, OF_FRAMES]) if (!elements[tag]?.items?.length) delete elements[tag]
  const items = elements[OF_FRAMES]?.items
  while (items && items.length < frames) items.push(NOTHING)
}

/** Makes the frames of a file readable that tells of them wrongly, or not of all. */
export function mendFrames(dataset: DataSet) {
  const frames = countFrames(dataset)
  forgetWrongPlaces(dataset, frames)
  fillGroups(dataset, frames)
}
