import type { DataSet } from 'dicom-parser'
import { readItems, readNumber, readText } from '../files/dicom-dataset'
import { DICOM_TAGS } from '../files/dicom-tags'
import { isPossibleValue, isSigned } from './grey-values'
import { readTable, type ValueTable } from './value-tables'

/** Values from black to white (VOI), as devices write them; `isCurve`, a sigmoid: light grows slowly at both ends. */
export type Window = { center: number; width: number; isCurve?: boolean }

/** All values from black to white. */
export const toRange = (width: number, center: number) => ({
  lower: center - 0.5 - (width - 1) / 2,
  upper: center - 0.5 + (width - 1) / 2,
})

/** So many shades can be told apart: beside more values, one at the edge doesn't count. */
const SHADES = 256

/** Devices write down the first and the last of whole numbers; this one holds for what lies between them too. */
const toWhole = (center: number, width: number): Window =>
  width < SHADES ? { center: center + 0.5, width: width + 1 } : { center, width }

/** Of the values that a VOI LUT makes neither black nor white; nothing where it turns light and dark around. */
function measureTable({ first, values }: ValueTable): Window | undefined {
  const [darkest, lightest] = [values[0], values[values.length - 1]]
  const findLight = (part: number) => values.findIndex(light => light >= darkest + (lightest - darkest) * part)
  const [lower, upper] = [findLight(0.02), findLight(0.98)]
  if (lightest <= darkest || upper <= lower) return undefined
  return toWhole(first + (lower + upper) / 2, upper - lower)
}

function findTableWindow(dataset: DataSet): Window | undefined {
  const [item] = readItems(dataset, DICOM_TAGS.VOI_LUT_SEQUENCE)
  const table = item && readTable(item, DICOM_TAGS.LUT_DESCRIPTOR, DICOM_TAGS.LUT_DATA, isSigned(dataset))
  return table && measureTable(table)
}

/** As the file wants its values to be seen; nothing where it doesn't tell, or where no light would be left. */
export function readWindow(dataset: DataSet): Window | undefined {
  const [source = dataset] = readItems(dataset, DICOM_TAGS.FRAME_VOI_LUT_SEQUENCE)
  const read = (tag: string) =>
    readText(source, tag)
      .split('\\')
      .map((_, i) => readNumber(source, tag, i))
  const [centers, widths] = [read(DICOM_TAGS.WINDOW_CENTER), read(DICOM_TAGS.WINDOW_WIDTH)]
  const index = widths.findIndex((width = 0, i) => width > 0 && isPossibleValue(width) && isPossibleValue(centers[i]))
  if (index < 0) return findTableWindow(dataset)
  const [center, width] = [centers[index]!, widths[index]!]
  const kind = readText(source, DICOM_TAGS.VOI_LUT_FUNCTION)
  // In whole numbers, a width of one would leave no shade between black and white.
  if (width <= 1 || kind === 'LINEAR_EXACT') return toWhole(center, width)
  return { center, width, isCurve: kind === 'SIGMOID' }
}
