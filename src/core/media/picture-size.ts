/** Gives less at the end of the file, and null where it can't be read. */
type ReadBytes = (offset: number, length: number) => Promise<Blob | null>

const START = 4096
/** What cameras and programs write before the picture itself is shorter. */
const NOTES = 1024 * 1024
const MOST_NOTES = 32 * NOTES

const readName = (view: DataView, at: number, length = 4) =>
  String.fromCharCode(...new Uint8Array(view.buffer, at, Math.max(0, Math.min(length, view.byteLength - at))))

type Size = { width: number; height: number }

const HUFFMAN_TABLE = 0xc4
const EXTENSION = 0xc8
const ARITHMETIC_TABLE = 0xcc
/** Marks without a length, which no header has: browsers go on behind them, wherever that is. */
const isBare = (mark: number) => mark < 0xc0 || (mark >= 0xd0 && mark <= 0xd9)

/** As the camera wrote it, which may have been held upright. Null where the header isn't plain. */
export function readJpegSize(bytes: Uint8Array): Size | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.length)
  for (let at = 2; at + 9 <= bytes.length && bytes[at] === 0xff; at += 2 + view.getUint16(at + 2)) {
    while (bytes[at + 1] === 0xff) at++ // what fills a gap
    const mark = bytes[at + 1]
    if (isBare(mark)) return null
    const isFrame = mark >= 0xc0 && mark <= 0xcf && ![HUFFMAN_TABLE, EXTENSION, ARITHMETIC_TABLE].includes(mark)
    if (!isFrame) continue
    const [height, width] = [view.getUint16(at + 5), view.getUint16(at + 7)]
    return width && height ? { width, height } : null
  }
  return null
}

const readNotes = async (read: ReadBytes, length = NOTES) =>
  (await (await read(0, length))?.arrayBuffer()) ?? new ArrayBuffer()

async function countJpeg(read: ReadBytes): Promise<number> {
  // Some phones write a map of the depth before the picture.
  const size =
    readJpegSize(new Uint8Array(await readNotes(read))) ??
    readJpegSize(new Uint8Array(await readNotes(read, MOST_NOTES)))
  return size ? size.width * size.height : Infinity
}

/** Its first picture can be larger than the place that the file names. */
function countGif(view: DataView): number {
  const skipColours = (flags: number) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0)
  const [width, height] = [view.getUint16(6, true), view.getUint16(8, true)]
  let at = 13 + skipColours(view.getUint8(10))
  while (view.getUint8(at) === 0x21) {
    at += 2
    while (view.getUint8(at)) at += view.getUint8(at) + 1
    at++
  }
  const [left, top, ownWidth, ownHeight] = [1, 3, 5, 7].map(place => view.getUint16(at + place, true))
  return Math.max(width, left + ownWidth) * Math.max(height, top + ownHeight)
}

function countWebp(view: DataView): number {
  const kind = readName(view, 12)
  const readThreeBytes = (at: number) => view.getUint16(at, true) + view.getUint8(at + 2) * 0x10000
  if (kind === 'VP8X') return (readThreeBytes(24) + 1) * (readThreeBytes(27) + 1)
  if (kind === 'VP8 ') return (view.getUint16(26, true) & 0x3fff) * (view.getUint16(28, true) & 0x3fff)
  const bits = view.getUint32(21, true)
  return ((bits & 0x3fff) + 1) * (((bits >> 14) & 0x3fff) + 1)
}

/** Films have the same boxes, but are no pictures. */
const PICTURE_BRAND = /avi[fs]|mif1|msf1|hei[cmsx]|hev[cmsx]/
const MAX_BOXES = 100

/** AVIF and HEIC have a size for the whole and for each piece, and one for each track of what moves. */
function listSizes(box: ArrayBuffer): number[] {
  const view = new DataView(box)
  const multiply = (at: number) => view.getUint32(at) * view.getUint32(at + 4)
  return Array.from(readName(view, 0, view.byteLength).matchAll(/ispe|tkhd/g), ({ 0: kind, index }) => {
    if (kind === 'ispe') return multiply(index + 8)
    return multiply(index + (view.getUint8(index + 4) ? 92 : 80)) / 2 ** 32 // they have fractions
  })
}

async function countBoxes(read: ReadBytes, start: DataView): Promise<number | null> {
  if (start.byteLength < 8 || readName(start, 4) !== 'ftyp') return null
  const brandsEnd = start.getUint32(0)
  const isPlain = brandsEnd > 8 && brandsEnd <= START
  if (!PICTURE_BRAND.test(readName(start, 8, isPlain ? brandsEnd - 8 : START))) return isPlain ? null : Infinity
  const sizes: number[] = []
  let at = 0
  for (let i = 0; i < MAX_BOXES; i++) {
    const head = await read(at, 16)
    if (!head || head.size < 8) return sizes.length ? Math.max(...sizes) : Infinity
    const view = new DataView(await head.arrayBuffer())
    const told = view.getUint32(0)
    const length = told === 1 ? Number(view.getBigUint64(8)) : told || Infinity
    if (/meta|moov/.test(readName(view, 4))) {
      const box = await read(at, Math.min(length, NOTES))
      if (!box || box.size >= NOTES) return Infinity
      sizes.push(...listSizes(await box.arrayBuffer()))
    }
    if (length === Infinity) return sizes.length ? Math.max(...sizes) : Infinity
    at += Math.max(length, 8)
  }
  return Infinity
}

/** Before anything is drawn of it. Infinite where the picture should tell, but doesn't; null for what is of no known kind. */
async function countPoints(read: ReadBytes): Promise<number | null> {
  const bytes = await read(0, START)
  if (!bytes?.size) return null
  const view = new DataView(await bytes.arrayBuffer())
  try {
    const start = readName(view, 0)
    if (start === '\x89PNG') return view.getUint32(16) * view.getUint32(20)
    if (start.startsWith('\xff\xd8')) return await countJpeg(read)
    if (start === 'GIF8') return countGif(new DataView(await readNotes(read)))
    if (start === 'RIFF') return countWebp(view)
    if (start.startsWith('BM')) return Math.abs(view.getInt32(18, true) * view.getInt32(22, true))
    return await countBoxes(read, view)
  } catch {
    return Infinity // it ends before it has told
  }
}

/** JPEG XL, JPEG 2000, TIFF and PDF: Safari draws them, and no app makes a preview of these kinds. */
const RARE = ['\xff\n', '\0\0\0\f', 'II*\0', 'MM\0*', '%PDF']

async function isRare(read: ReadBytes): Promise<boolean> {
  const bytes = await read(0, 4)
  const start = bytes ? readName(new DataView(await bytes.arrayBuffer()), 0) : ''
  return RARE.some(mark => start.startsWith(mark))
}

/** Cameras have some more than a hundred million points. */
const MAX_POINTS = 110_000_000
/** A chat shows many at once, and its app makes them small. */
const MAX_PREVIEW_POINTS = 25_000_000

/** Where small places show it; infinite for what no app makes for them. */
export const countPreviewPoints = async (read: ReadBytes): Promise<number> =>
  (await isRare(read)) ? Infinity : ((await countPoints(read)) ?? 0)

/** Whether drawing this would take gigabytes: in few bytes, a picture can have any size. */
export const isPictureTooLarge = async (read: ReadBytes, isPreview = false): Promise<boolean> =>
  isPreview ? (await countPreviewPoints(read)) > MAX_PREVIEW_POINTS : ((await countPoints(read)) ?? 0) > MAX_POINTS

export const readSlice =
  (blob: Blob): ReadBytes =>
  async (offset, length) =>
    blob.slice(offset, offset + length)
