import type { DataSet } from 'dicom-parser'
import { readItems, readText } from './dicom-dataset'
import { DICOM_TAGS } from './dicom-tags'

/** An image, or another object of a study, that a disc is said to hold. */
export type ListedImage = { series: string; instance: string; path: string }

/** Stands before the content of each record; the list counts from there. */
const ITEM_HEAD = 8

/** What a disc's list of contents tells of its images. Its records point to one another, in any order. */
export function readDiscList(dataset: DataSet): ListedImage[] {
  const items = readItems(dataset, DICOM_TAGS.DIRECTORY_RECORD_SEQUENCE)
  const starts = dataset.elements[DICOM_TAGS.DIRECTORY_RECORD_SEQUENCE]?.items?.filter(({ dataSet }) => dataSet) ?? []
  const records = new Map(items.map((item, i) => [starts[i].dataOffset - ITEM_HEAD, item]))
  const found: ListedImage[] = []
  const waiting = [
    { place: dataset.uint32(DICOM_TAGS.OFFSET_OF_THE_FIRST_DIRECTORY_RECORD_OF_THE_ROOT_DIRECTORY_ENTITY), series: '' },
  ]
  while (waiting.length) {
    const { place, series: outer } = waiting.pop()!
    const record = place === undefined ? undefined : records.get(place)
    if (!record || place === undefined) continue
    records.delete(place) // a damaged list may lead back
    const series = readText(record, DICOM_TAGS.SERIES_ID) || outer
    const [path, instance] = [
      readText(record, DICOM_TAGS.REFERENCED_FILE_ID),
      readText(record, DICOM_TAGS.REFERENCED_SOP_INSTANCE_UID_IN_FILE),
    ]
    if (series && path && instance) found.push({ series, instance, path: path.replaceAll('\\', '/') })
    waiting.push(
      { place: record.uint32(DICOM_TAGS.OFFSET_OF_THE_NEXT_DIRECTORY_RECORD), series: outer },
      { place: record.uint32(DICOM_TAGS.OFFSET_OF_REFERENCED_LOWER_LEVEL_DIRECTORY_ENTITY), series },
    )
  }
  return found
}
