import type { DataSet } from 'dicom-parser'
import { readItems, readText } from './dicom-dataset'
import { DICOM_TAGS } from './dicom-tags'

/** An image, or another object of a study, that a disc is said to hold. */
export type ListedImage = { series: string; instance: string; path: string }

const TAGS = {
  first: 'x00041200',
  next: 'x00041400',
  lower: 'x00041420',
  records: 'x00041220',
  path: 'x00041500',
  instance: 'x00041511',
}
/** Stands before the content of each record; the list counts from there. */
const ITEM_HEAD = 8

/** What a disc's list of contents tells of its images. Its records point to one another, in any order. */
export function readDiscList(dataset: DataSet): ListedImage[] {
  const items = readItems(dataset, TAGS.records)
  const starts = dataset.elements[TAGS.records]?.items?.filter(({ dataSet }) => dataSet) ?? []
  const records = new Map(items.map((item, i) => [starts[i].dataOffset - ITEM_HEAD, item]))
  const found: ListedImage[] = []
  const waiting = [{ place: dataset.uint32(TAGS.first), series: '' }]
  while (waiting.length) {
    const { place, series: outer } = waiting.pop()!
    const record = place === undefined ? undefined : records.get(place)
    if (!record || place === undefined) continue
    records.delete(place) // a damaged list may lead back
    const series = readText(record, DICOM_TAGS.SERIES_ID) || outer
    const [path, instance] = [readText(record, TAGS.path), readText(record, TAGS.instance)]
    if (series && path && instance) found.push({ series, instance, path: path.replaceAll('\\', '/') })
    waiting.push({ place: record.uint32(TAGS.next), series: outer }, { place: record.uint32(TAGS.lower), series })
  }
  return found
}
