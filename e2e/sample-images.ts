/*
 * Builds medical image files in memory: slices of one even value, slices with packed pixels, a
 * black one with a light square, and archives of several. The other image builders go through
 * `slice` and hand it `others`, which is spread last and so replaces header fields of the same
 * tag. Stored pixels are 24 higher than the values meant, because the header tells the reader to
 * add -24.
 */
import { DICOM_TAGS } from '../src/imaging/files/dicom-tags.ts'
import { composePlainArchive } from '../src/imaging/files/plain-archive.ts'
import { type DicomElements, SYNTAX, writeDicom } from '../src/imaging/files/test-dicom.ts'
import type { SampleFile } from './app-inside.ts'

export const SIZE = 64
/** All pixels have the same value; 0 is drawn black, 1000 white. */
export const slice = (number: number, value: number, others: DicomElements = {}, syntax = SYNTAX.explicit) =>
  writeDicom(
    {
      [DICOM_TAGS.SOP_CLASS_ID]: ['UI', '1.2.840.10008.5.1.4.1.1.2'],
      [DICOM_TAGS.SOP_INSTANCE_ID]: ['UI', `1.2.3.${number}`],
      [DICOM_TAGS.MODALITY]: ['CS', 'CT'],
      [DICOM_TAGS.PATIENT_NAME]: ['PN', 'Roe^Jane'],
      [DICOM_TAGS.STUDY_ID]: ['UI', '1.2'],
      [DICOM_TAGS.SERIES_ID]: ['UI', '1.2.3'],
      [DICOM_TAGS.INSTANCE_NUMBER]: ['IS', `${number}`],
      [DICOM_TAGS.IMAGE_ORIENTATION]: ['DS', '1\\0\\0\\0\\1\\0'],
      x00280002: ['US', [1]],
      [DICOM_TAGS.PHOTOMETRIC_INTERPRETATION]: ['CS', 'MONOCHROME2'],
      x00280010: ['US', [SIZE]],
      x00280011: ['US', [SIZE]],
      x00280030: ['DS', '0.5\\0.5'],
      x00280100: ['US', [16]],
      x00280101: ['US', [16]],
      x00280102: ['US', [15]],
      x00280103: ['US', [1]],
      x00281050: ['DS', '500'],
      x00281051: ['DS', '1000'],
      x00281052: ['DS', '-24'],
      x00281053: ['DS', '1'],
      ...(!(DICOM_TAGS.FLOAT_PIXEL_DATA in others) && {
        [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(new Int16Array(SIZE * SIZE).fill(value + 24).buffer)],
      }),
      ...others,
    },
    syntax,
  )

/** An image whose pixels are packed by themselves, in the way that `syntax` names. */
export function packFrame(frame: Uint8Array, syntax: string) {
  const number = (value: number) => Buffer.from(Uint32Array.of(value).buffer)
  const write = (tag: string, content: Uint8Array) => [Buffer.from(tag, 'hex'), number(content.length), content]
  // The content of an element must have an even length: a frame of 7 bytes gets one zero byte, one
  // of 8 gets none.
  const even = Buffer.concat([frame, Buffer.alloc(frame.length % 2)])
  // An empty table of offsets comes first, then the frame, then the mark that ends the sequence.
  const parts = [write('feff00e0', Buffer.of()), write('feff00e0', even), write('feffdde0', Buffer.of())]
  const pixels = Buffer.concat(parts.flat())
  const file = slice(1, 0, { [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OB', pixels] }, syntax)
  // The four bytes before the pixels hold their length. This finds them only as long as the pixels
  // are the last thing in the file.
  file.fill(0xff, file.length - pixels.length - 4, file.length - pixels.length) // its end tells the length
  return file
}

/** Black, with something light around the place where four of its pixels meet. */
export function lightSlice({ columns, rows, x, y }: { columns: number; rows: number; x: number; y: number }) {
  // With the offset of -24, the stored 24 means 0, black, and 1024 means 1000, white.
  const pixels = new Int16Array(columns * rows).fill(24)
  // For x and y of 10 this fills columns and rows 6 to 13, around the corner between pixels 9 and
  // 10. Nearer than 4 to an edge, the square would not fit.
  for (let row = y - 4; row < y + 4; row++) pixels.fill(1024, row * columns + x - 4, row * columns + x + 4)
  return slice(1, 0, {
    x00280010: ['US', [rows]],
    x00280011: ['US', [columns]],
    [DICOM_TAGS.PIXEL_DATA_SEQUENCE]: ['OW', new Uint8Array(pixels.buffer)],
  })
}

/** As series are sent. */
export async function packSeries(images: readonly Uint8Array<ArrayBuffer>[], name = 'series.zip'): Promise<SampleFile> {
  const entries = images.map((image, i) => ({ name: `A/${i}.DCM`, content: new Blob([image]) }))
  const archive = composePlainArchive([{ name: 'A/' }, ...entries], 'application/dicom-zip')
  const content = new Uint8Array(await archive.arrayBuffer())
  return { name, type: 'application/dicom-zip', kind: 'MedicalImage', content }
}
