import type { DataSet } from 'dicom-parser'
import { DICOM_TAGS } from './dicom-tags'
import { countFrames } from './frame-count'

/**
 * Files tell where each packed frame begins, some of them wrongly: another frame would be shown for it. What can't be right
 * is forgotten, and what isn't needed; the pieces tell by themselves then.
 */
export function forgetWrongPlaces(dataset: DataSet) {
  const pixels = dataset.elements[DICOM_TAGS.PIXEL_DATA_SEQUENCE]
  const { fragments = [], basicOffsetTable: places = [] } = pixels ?? {}
  if (!places.length) return
  const frames = countFrames(dataset)
  const starts = new Set(fragments.map(({ offset }) => offset))
  const isRight = places.length === frames && places.every((place, i) => starts.has(place) && !(place <= places[i - 1]))
  if (fragments.length === frames || !isRight) pixels.basicOffsetTable = []
}
