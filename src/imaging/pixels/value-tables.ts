import type { DataSet } from 'dicom-parser'

/** A lookup table (LUT): what stands for each value, from the first one on. */
export type ValueTable = { first: number; values: readonly number[] }

/** So many as a table can tell of. */
const MAX_COUNT = 65_536

type Reader = (index: number) => number

/** Two bytes stand in one word, the lower one first, whatever the endianness of the file. */
const readByte =
  (dataset: DataSet, data: string): Reader =>
  i =>
    (dataset.uint16(data, i >> 1)! >> (8 * (i & 1))) & 0xff
const readWord =
  (dataset: DataSet, data: string): Reader =>
  i =>
    dataset.uint16(data, i)!

const getLength = (dataset: DataSet, data: string) => dataset.elements[data]?.length ?? 0

function readDescription(dataset: DataSet, descriptor: string, isSigned: boolean) {
  const description = dataset.elements[descriptor]
  if (!description) return undefined
  const isFirstSigned = description.vr ? description.vr === 'SS' : isSigned
  return {
    count: dataset.uint16(descriptor, 0) || MAX_COUNT,
    first: (isFirstSigned ? dataset.int16(descriptor, 1) : dataset.uint16(descriptor, 1)) ?? 0,
    bits: dataset.uint16(descriptor, 2),
  }
}

/** Nothing where the table is missing, or doesn't hold what its description says. `isSigned`: the values before it. */
export function readTable(
  dataset: DataSet,
  descriptor: string,
  data: string,
  isSigned: boolean,
): ValueTable | undefined {
  const description = readDescription(dataset, descriptor, isSigned)
  const length = getLength(dataset, data)
  if (!description || !length) return undefined
  const { count, first } = description
  const isWide = length >= 2 * count
  if (!isWide && length < count) return undefined
  const read = (isWide ? readWord : readByte)(dataset, data)
  return { first, values: Array.from({ length: count }, (_, i) => read(i)) }
}

/**
 * Ways to write a part of a segmented LUT: value by value, as a line to the next one, or as parts that stand further in
 * front.
 */
const [VALUES, LINE, COPY] = [0, 1, 2]

/** Fails for what leads nowhere. */
function joinParts(read: Reader, size: number, length: number, count: number): number[] {
  const values: number[] = []
  const addParts = (start: number, parts: number, isCopy: boolean) => {
    for (let at = start, part = 0; part < parts && at + 2 < length && values.length < count; part++) {
      const [kind, amount] = [read(at), read(at + 1)]
      at += 2
      const end = at + [amount, 1, 4 / size][kind]
      const isPossible = kind === VALUES || (values.length > 0 && !(kind === COPY && isCopy))
      if (!amount || !isPossible || !(end <= length)) throw new Error('A table of colours is damaged')
      if (kind === VALUES) while (at < end) values.push(read(at++))
      else if (kind === LINE) {
        const [from, to] = [values[values.length - 1], read(at)]
        for (let i = 1; i <= amount; i++) values.push(Math.round(from + ((to - from) * i) / amount))
      } else {
        let place = 0
        for (let i = at; i < end; i++) place += read(i) * 2 ** (8 * size * (i - at)) // in bytes, the lowest digits first
        addParts(place / size, amount, true)
      }
      at = end
    }
  }
  addParts(0, Number.POSITIVE_INFINITY, false)
  if (values.length < count) throw new Error('A table of colours is too short')
  return values.slice(0, count)
}

/** The same of a table that is written in parts. */
export function readTableOfParts(...[dataset, descriptor, data, isSigned]: Parameters<typeof readTable>) {
  const description = readDescription(dataset, descriptor, isSigned)
  const length = getLength(dataset, data)
  if (!description || !length) return undefined
  const size = description.bits === 8 ? 1 : 2
  const read = (size === 1 ? readByte : readWord)(dataset, data)
  return { first: description.first, values: joinParts(read, size, Math.floor(length / size), description.count) }
}

/** Values before and after a table are those at its ends. */
export const lookUp = ({ first, values }: ValueTable, value: number): number =>
  values[Math.max(0, Math.min(value - first, values.length - 1))]
