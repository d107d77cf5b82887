/*
 * Builds DICOM files byte by byte, so that tests can choose their elements and transfer syntax.
 * Elements are written in the order of their tags, and sequences by the same method again for each
 * item. A whole file puts a preamble, the mark and a short head before them. The contents list of
 * a disc is such a file too, but is written twice, because its records point to each other by
 * their places in the file.
 */
import { deflateRawSync } from 'node:zlib'
import { DICOM_TAGS } from './dicom-tags'

type Value = string | Uint8Array | readonly number[] | readonly DicomElements[]
/** Tag key → value representation and value. */
export type DicomElements = { [tag: string]: readonly [vr: string, value: Value] }

export const SYNTAX = {
  implicit: '1.2.840.10008.1.2',
  explicit: '1.2.840.10008.1.2.1',
  deflated: '1.2.840.10008.1.2.1.99',
  bigEndian: '1.2.840.10008.1.2.2',
}

/**
 * In explicit syntaxes these have two empty bytes and then a length of four bytes. All others have
 * a length of two bytes, so a value of more than 65,535 bytes can't be written with them.
 */
const LONG = ['OB', 'OF', 'OW', 'SQ', 'UN', 'UT']
const NUMBER_SIZES: Readonly<Record<string, number>> = { US: 2, SS: 2, UL: 4, SL: 4, FL: 4, FD: 8 }

function writeNumbers(vr: string, numbers: readonly number[], little: boolean): Uint8Array {
  const size = NUMBER_SIZES[vr]
  const view = new DataView(new ArrayBuffer(size * numbers.length))
  for (const [i, number] of numbers.entries()) {
    // Signed setters serve unsigned numbers as well, since the bits are the same: 65535 becomes ff
    // ff.
    if (vr === 'FL') view.setFloat32(i * size, number, little)
    else if (vr === 'FD') view.setFloat64(i * size, number, little)
    else if (size === 2) view.setInt16(i * size, number, little)
    else view.setInt32(i * size, number, little)
  }
  return new Uint8Array(view.buffer)
}

function writeElements(elements: DicomElements, syntax: string): Buffer {
  const little = syntax !== SYNTAX.bigEndian
  const number = (value: number, size: number) => {
    const bytes = Buffer.alloc(size)
    if (little) bytes.writeUIntLE(value, 0, size)
    else bytes.writeUIntBE(value, 0, size)
    return bytes
  }
  // Counts from the end of the key, so it takes "x00041430" as well as "fffee000". Group and
  // element are swapped separately: little-endian, the first gives 04 00 30 14.
  const writeTag = (tag: string) => [
    number(Number.parseInt(tag.slice(-8, -4), 16), 2),
    number(Number.parseInt(tag.slice(-4), 16), 2),
  ]
  const writeValue = (vr: string, value: Value): Uint8Array => {
    // Bytes go out as they are, whatever the representation and byte order; the caller has to
    // arrange them.
    if (value instanceof Uint8Array) return value
    if (typeof value === 'string') return Buffer.from(value)
    if (vr !== 'SQ') return writeNumbers(vr, value as number[], little)
    const items = (value as DicomElements[]).map(item => writeElements(item, syntax))
    // Items have a tag and a length but no representation, even in explicit syntaxes. As the
    // length is given, no closing mark is needed.
    return Buffer.concat(items.flatMap(item => [...writeTag('fffee000'), number(item.length, 4), item]))
  }
  const written = Object.keys(elements)
    .sort()
    .flatMap(tag => {
      const [vr, value] = elements[tag]
      const bytes = writeValue(vr, value)
      // Values must have an even length: "1.2" as UI gets a zero byte and takes 4, while other
      // texts get a space.
      const padding = Buffer.alloc(bytes.length % 2, vr === 'UI' || vr === 'OB' ? 0 : ' ')
      const size = bytes.length + padding.length
      const isLong = LONG.includes(vr)
      const length =
        syntax === SYNTAX.implicit
          ? [number(size, 4)]
          : [Buffer.from(vr), ...(isLong ? [Buffer.alloc(2)] : []), number(size, isLong ? 4 : 2)]
      return [...writeTag(tag), ...length, bytes, padding]
    })
  return Buffer.concat(written)
}

/** A DICOM file of these elements; texts are written as UTF-8. */
export function writeDicom(elements: DicomElements, syntax = SYNTAX.explicit): Uint8Array<ArrayBuffer> {
  // Always explicit and little-endian, whatever the body is: a reader learns only here how to read
  // the rest.
  const meta = writeElements({ [DICOM_TAGS.TRANSFER_SYNTAX_ID]: ['UI', syntax] }, SYNTAX.explicit)
  const body = writeElements(elements, syntax)
  const parts = [Buffer.alloc(128), Buffer.from('DICM'), meta, syntax === SYNTAX.deflated ? deflateRawSync(body) : body]
  return new Uint8Array(Buffer.concat(parts))
}

type Listed = { series: string; instance: string; path: string }
/** Places in the file are numbers of four bytes, which are known only when it is written. */
const NOWHERE = ['UL', [0]] as const

/** A disc's list of contents with these images, each in a series of its own unless it follows one of the same. */
export function writeDiscList(images: readonly Listed[]): Uint8Array<ArrayBuffer> {
  // Looks only at the image before, so the series A, B, A give three series records.
  const isNew = ({ series }: Listed, i: number) => series !== images[i - 1]?.series
  const records = images.flatMap((image, i): DicomElements[] => [
    ...(isNew(image, i)
      ? [{ x00041430: ['CS', 'SERIES'], [DICOM_TAGS.SERIES_ID]: ['UI', image.series] } as const]
      : []),
    {
      x00041430: ['CS', 'IMAGE'],
      x00041500: ['CS', image.path.replaceAll('/', '\\')],
      x00041511: ['UI', image.instance],
    },
  ])
  // Without places it writes zeros. They take four bytes like the real numbers, so the places
  // found in the first file hold for the second.
  const write = (places: readonly number[]) => {
    const isSeries = (i: number) => records[i] && DICOM_TAGS.SERIES_ID in records[i]
    // The next record of the same kind, or 0 if there is none. For images the chain ends with
    // their series: in S1, a, b, S2, c the record of a leads to b, but b to nothing, as S2 stands
    // before c.
    const next = (i: number) => {
      const following = records.findIndex((_, j) => j > i && isSeries(j) === isSeries(i))
      const isApart = !isSeries(i) && records.slice(i, following).some((_, j) => isSeries(i + j))
      return following < 0 || isApart ? 0 : places[following]
    }
    const items = records.map(
      (record, i): DicomElements => ({
        ...record,
        x00041400: places.length ? ['UL', [next(i)]] : NOWHERE,
        x00041420: isSeries(i) && places.length ? ['UL', [places[i + 1]]] : NOWHERE,
      }),
    )
    return writeDicom({ x00041200: ['UL', [places[0] ?? 0]], x00041220: ['SQ', items] })
  }
  const file = Buffer.from(write([]))
  const places: number[] = []
  const start = Buffer.from([0xfe, 0xff, 0x00, 0xe0])
  // Records hold no sequences, so the n-th hit is the n-th record; texts in UTF-8 can't contain fe
  // or ff. Places count from the very start of the file, preamble included: the first record is at
  // 184.
  for (let at = file.indexOf(start); at >= 0; at = file.indexOf(start, at + 1)) places.push(at)
  return write(places)
}
