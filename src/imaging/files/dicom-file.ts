import dicomParser, { type DataSet } from 'dicom-parser'
import { DICOM_TAGS } from './dicom-tags'

const DEFLATED = '1.2.840.10008.1.2.1.99'
const PREAMBLE_SIZE = 128
/** Begins an element of bytes that has no meaning; its length follows. */
const FILLER = { tag: 'x00010001', start: Uint8Array.of(1, 0, 1, 0, 0x4f, 0x42, 0, 0) }
const PREFIX = 'DICM'
/** Unpacked data stands in memory as a whole, as images do: there is no room for larger ones. */
const MAX_UNPACKED_SIZE = 512 * 1024 * 1024

/** The parser begins anew at the start of unpacked data, whose head it has read already: it gets one thing to skip. */
function fillHead(head: Uint8Array): Uint8Array<ArrayBuffer> {
  const filled = head.slice()
  filled.set(FILLER.start)
  const offset = FILLER.start.length
  new DataView(filled.buffer).setUint32(offset, head.length - offset - 4, true)
  return filled
}

async function unpack(bytes: Uint8Array, start: number): Promise<Uint8Array<ArrayBuffer>> {
  const { inflate } = await import('src/core/bytes/inflate')
  return inflate(bytes.subarray(start), MAX_UNPACKED_SIZE, fillHead(bytes.subarray(0, start)))
}

/** What could not be read to its end; `dataset` holds the elements before. */
export class DamagedFileError extends Error {
  constructor(
    reason: string,
    readonly dataset?: DataSet,
  ) {
    super(`The file is damaged or cut off (${reason})`)
  }
}

/** The parser throws plain texts, and records that hold one. */
function toError(thrown: unknown, header?: DataSet): DamagedFileError {
  const { exception, dataSet = header } = thrown as { exception?: unknown; dataSet?: DataSet }
  if (dataSet) Object.assign(dataSet.elements, header?.elements)
  const reason = exception ?? thrown
  return new DamagedFileError(reason instanceof Error ? reason.message : String(reason), dataSet)
}

/** Each element takes many times its size in memory; packed, a million are a few kB. Long films have more, and bring their pixels. */
const MOST_NUMBERS = 4e6
/** An element begins with two or three numbers of two bytes. */
let numbersLeft = Number.POSITIVE_INFINITY
for (const parser of [dicomParser.littleEndianByteArrayParser, dicomParser.bigEndianByteArrayParser]) {
  const { readUint16 } = parser
  parser.readUint16 = (bytes, position) => {
    if (--numbersLeft < 0) throw new Error('It has too many elements')
    return readUint16(bytes, position)
  }
}

/** What dicom-parser notes where a sequence, or the packed images, go on to the end of the file. */
const CUT_OFF = /missing sequence delimiter|of undefined length$/

/** Whether a file says that it is one. Its first 132 bytes are enough. */
export const isDicomFile = (bytes: Uint8Array): boolean =>
  String.fromCharCode(...bytes.subarray(PREAMBLE_SIZE, PREAMBLE_SIZE + PREFIX.length)) === PREFIX

type Header = DataSet & { position: number }
const readHeader = (bytes: Uint8Array) => dicomParser.readPart10Header(bytes) as Header

const isPacked = (header: DataSet, bytes: Uint8Array) =>
  header.string(DICOM_TAGS.TRANSFER_SYNTAX_ID) === DEFLATED && FILLER.start.some((byte, i) => bytes[i] !== byte)

/** Whether a file is packed as a whole. Such a one can grow a thousandfold: only a worker unpacks it. */
export function isPackedFile(bytes: Uint8Array): boolean {
  try {
    return isPacked(readHeader(bytes), bytes)
  } catch {
    return false
  }
}

/** `size`: of the file as it came. */
function parse(whole: Uint8Array, size: number): DataSet {
  numbersLeft = Math.max(MOST_NUMBERS, size / 8)
  try {
    return dicomParser.parseDicom(whole, { inflater: unpacked => unpacked })
  } finally {
    numbersLeft = Number.POSITIVE_INFINITY
  }
}

/** The same file, with all of its elements as they are read. Fails for more than an image can be: the page reads it next. */
export async function unpackFile(bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer>> {
  const whole = await unpack(bytes, readHeader(bytes).position)
  try {
    parse(whole, bytes.length)
  } catch (thrown) {
    throw toError(thrown)
  }
  return whole
}

/** Takes away what stands there for dicom-parser alone. */
export function forgetFiller({ elements }: DataSet) {
  delete elements[FILLER.tag]
}

/** Reads the elements of a DICOM file. Fails, with the reason, for what is none or not complete. */
export async function parseDicomFile(bytes: Uint8Array): Promise<DataSet> {
  if (!isDicomFile(bytes)) throw new Error('It is no DICOM file')
  let header: Header | undefined
  let dataset: DataSet
  try {
    header = readHeader(bytes)
    const whole = isPacked(header, bytes) ? await unpack(bytes, header.position) : bytes
    dataset = parse(whole, bytes.length)
  } catch (thrown) {
    throw toError(thrown, header)
  }
  if (dataset.warnings.some(warning => CUT_OFF.test(warning))) throw new DamagedFileError('Its end is missing', dataset)
  forgetFiller(dataset)
  return dataset
}

/** Most files tell everything but their pixels in so many bytes. */
export const HEAD_SIZE = 8 * 1024

/** The elements before the pixels. `start` holds the first bytes; the file is read only if they don't tell enough. */
export async function parseDicomHead(
  start: Uint8Array<ArrayBuffer>,
  file: Pick<Blob, 'arrayBuffer'>,
): Promise<DataSet> {
  try {
    const dataset = dicomParser.parseDicom(start, { untilTag: DICOM_TAGS.PIXEL_DATA_SEQUENCE })
    if (DICOM_TAGS.PIXEL_DATA_SEQUENCE in dataset.elements) return dataset
  } catch {
    // It is longer, packed or damaged, which the whole file tells.
  }
  return parseDicomFile(new Uint8Array(await file.arrayBuffer()))
}
