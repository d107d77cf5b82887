import dicomParser, { type DataSet } from 'dicom-parser'
import { DICOM_TAGS } from './dicom-tags'

const DEFLATED = '1.2.840.10008.1.2.1.99'
const PREAMBLE_SIZE = 128
/** Begins an element of bytes that has no meaning; its length follows. */
const FILLER = { tag: 'x00010001', start: Uint8Array.of(1, 0, 1, 0, 0x4f, 0x42, 0, 0) }
const PREFIX = 'DICM'
/** Unpacked data stands in memory as a whole. */
const MAX_UNPACKED_SIZE = 1024 * 1024 * 1024

type Inflater = (bytes: Uint8Array, start: number) => Uint8Array

/** The parser begins anew at the start of unpacked data, whose head it has read already: it gets one thing to skip. */
function fillHead(head: Uint8Array): Uint8Array {
  const filled = head.slice()
  filled.set(FILLER.start)
  const offset = FILLER.start.length
  new DataView(filled.buffer).setUint32(offset, head.length - offset - 4, true)
  return filled
}

async function getInflater(): Promise<Inflater> {
  const { Inflate } = await import('pako')
  return (bytes, start) => {
    const inflate = new Inflate({ raw: true, chunkSize: 1024 * 1024 })
    const chunks = [fillHead(bytes.subarray(0, start))]
    let size = start
    inflate.onData = chunk => {
      size += chunk.length
      if (size > MAX_UNPACKED_SIZE) throw new Error(`It would unpack to more than ${MAX_UNPACKED_SIZE} bytes`)
      chunks.push(chunk)
    }
    inflate.push(bytes.subarray(start), true)
    if (inflate.err || !inflate.ended) throw new Error(inflate.msg || 'The packed data ends too early')
    const whole = new Uint8Array(size)
    for (let offset = 0; chunks.length; ) {
      const chunk = chunks.shift()!
      whole.set(chunk, offset)
      offset += chunk.length
    }
    return whole
  }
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

/** What the parser notes where a sequence, or the packed images, go on to the end of the file. */
const CUT_OFF = /missing sequence delimiter|of undefined length$/

/** Whether a file says that it is one. Its first 132 bytes are enough. */
export const isDicomFile = (bytes: Uint8Array): boolean =>
  String.fromCharCode(...bytes.subarray(PREAMBLE_SIZE, PREAMBLE_SIZE + PREFIX.length)) === PREFIX

/** Reads the elements of a DICOM file. Fails, with the reason, for what is none or not complete. */
export async function parseDicomFile(bytes: Uint8Array): Promise<DataSet> {
  if (!isDicomFile(bytes)) throw new Error('It is no DICOM file')
  let header: DataSet | undefined
  let dataset: DataSet
  try {
    header = dicomParser.readPart10Header(bytes)
    const isDeflated = header.string(DICOM_TAGS.TRANSFER_SYNTAX_ID) === DEFLATED
    dataset = dicomParser.parseDicom(bytes, isDeflated ? { inflater: await getInflater() } : undefined)
  } catch (thrown) {
    throw toError(thrown, header)
  }
  if (dataset.warnings.some(warning => CUT_OFF.test(warning))) throw new DamagedFileError('Its end is missing', dataset)
  delete dataset.elements[FILLER.tag]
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
