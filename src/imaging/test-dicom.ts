/*
 * Writes DICOM files from plain elements, in any of four transfer syntaxes. The syntax is handed
 * down through nested sequences and decides the byte order and whether each element names its
 * value representation. Sequences call the element writer again for each item, so inner elements
 * are complete, padded bytes before their length is written.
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
 * In explicit syntaxes these have two reserved bytes and a length of four bytes; the others have a
 * length of two.
 */
const LONG = ['OB', 'OW', 'SQ', 'UN', 'UT']
const NUMBER_SIZES: Readonly<Record<string, number>> = { US: 2, SS: 2, UL: 4, SL: 4, FL: 4, FD: 8 }

function writeNumbers(vr: string, numbers: readonly number[], little: boolean): Uint8Array {
  const size = NUMBER_SIZES[vr]
  const view = new DataView(new ArrayBuffer(size * numbers.length))
  for (const [i, number] of numbers.entries()) {
    // Signed setters serve unsigned numbers too, since the low bits are the same: 65535 is written
    // as FF FF.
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
  // Takes the last eight hex digits, so a prefix before them does no harm. Group and element are
  // written as two separate numbers, each in the byte order of the syntax.
  const writeTag = (tag: string) => [
    number(Number.parseInt(tag.slice(-8, -4), 16), 2),
    number(Number.parseInt(tag.slice(-4), 16), 2),
  ]
  const writeValue = (vr: string, value: Value): Uint8Array => {
    if (value instanceof Uint8Array) return value
    if (typeof value === 'string') return Buffer.from(value)
    if (vr !== 'SQ') return writeNumbers(vr, value as number[], little)
    const items = (value as DicomElements[]).map(item => writeElements(item, syntax))
    return Buffer.concat(items.flatMap(item => [...writeTag('fffee000'), number(item.length, 4), item]))
  }
  const written = Object.keys(elements)
    .sort()
    .flatMap(tag => {
      const [vr, value] = elements[tag]
      const bytes = writeValue(vr, value)
      // DICOM values have an even length: '1.2.3' as UI gets one zero byte and becomes 6 bytes
      // long, while other texts end with a space. The written length includes this byte.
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
  // The meta element is explicit little endian whatever the syntax of the body, because a reader
  // learns that syntax from it.
  const meta = writeElements({ [DICOM_TAGS.TRANSFER_SYNTAX_ID]: ['UI', syntax] }, SYNTAX.explicit)
  const body = writeElements(elements, syntax)
  // Only the body is deflated, without a zlib header; preamble, mark and meta stay readable.
  const parts = [Buffer.alloc(128), Buffer.from('DICM'), meta, syntax === SYNTAX.deflated ? deflateRawSync(body) : body]
  return new Uint8Array(Buffer.concat(parts))
}
