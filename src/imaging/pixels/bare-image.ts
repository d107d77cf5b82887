import { findBareSyntax } from 'src/core/viewer/bare-dicom'
import { readText } from '../files/dicom-dataset'
import { parseDicomFile } from '../files/dicom-file'
import { DICOM_TAGS } from '../files/dicom-tags'

const PREAMBLE = 128

/** Elements of a file's head; its texts are of even length. */
function writeHead(elements: readonly (readonly [element: number, value: string])[]): Uint8Array<ArrayBuffer> {
  const encoder = new TextEncoder()
  const body = elements.flatMap(([element, value]) => {
    const text = encoder.encode(value.length % 2 ? `${value}\0` : value)
    return [2, 0, element, 0, ...encoder.encode('UI'), text.length, 0, ...text]
  })
  const length = [2, 0, 0, 0, ...encoder.encode('UL'), 4, 0, body.length & 0xff, body.length >> 8, 0, 0]
  return Uint8Array.from([...new Uint8Array(PREAMBLE), ...encoder.encode('DICM'), ...length, ...body])
}

function join(head: Uint8Array, bytes: Uint8Array): Uint8Array<ArrayBuffer> {
  const whole = new Uint8Array(head.length + bytes.length)
  whole.set(head)
  whole.set(bytes, head.length)
  return whole
}

/** What an image lacks at its start to be read everywhere; null for one that has it, and for what is none. */
export async function makeMissingHead(bytes: Uint8Array): Promise<Uint8Array<ArrayBuffer> | null> {
  const syntax = findBareSyntax(bytes)
  if (!syntax) return null
  const dataset = await parseDicomFile(join(writeHead([[0x10, syntax]]), bytes))
  const [sopClass, instance] = [DICOM_TAGS.SOP_CLASS_ID, DICOM_TAGS.SOP_INSTANCE_ID].map(tag => readText(dataset, tag))
  return writeHead([
    [0x02, sopClass],
    [0x03, instance],
    [0x10, syntax],
  ])
}

export const addHead = join
