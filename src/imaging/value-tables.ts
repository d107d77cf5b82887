import type { DataSet } from 'dicom-parser'

/** What stands for each value, from the first one on. */
export type ValueTable = { first: number; values: readonly number[] }

/** So many as a table can tell of. */
const MAX_COUNT = 65_536

/** Nothing where the table is missing, or doesn't hold what its description says. `isSigned`: the values before it. */
export function readTable(
  dataset: DataSet,
  descriptor: string,
  data: string,
  isSigned: boolean,
): ValueTable | undefined {
  const [description, element] = [dataset.elements[descriptor], dataset.elements[data]]
  if (!description || !element?.length) return undefined
  const count = dataset.uint16(descriptor, 0) || MAX_COUNT
  const isFirstSigned = description.vr ? description.vr === 'SS' : isSigned
  const isWide = element.length >= 2 * count
  if (!isWide && element.length < count) return undefined
  const read = isWide
    ? (i: number) => dataset.uint16(data, i)!
    : (i: number) => dataset.byteArray[element.dataOffset + i]
  return {
    first: (isFirstSigned ? dataset.int16(descriptor, 1) : dataset.uint16(descriptor, 1)) ?? 0,
    values: Array.from({ length: count }, (_, i) => read(i)),
  }
}

/** Values before and after a table are those at its ends. */
export const lookUp = ({ first, values }: ValueTable, value: number): number =>
  values[Math.max(0, Math.min(value - first, values.length - 1))]
