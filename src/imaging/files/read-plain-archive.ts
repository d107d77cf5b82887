import { HEADER_SIZE, type StoredEntry } from './stored-entry'

const END = 0x06054b50
const END_SIZE = 22
const ROW = 0x02014b50
const ROW_SIZE = 46
const ENCRYPTED = 1
/** Most lists of contents are shorter. */
const TAIL = 128 * 1024
const SLASH = 0x2f
const MAX_16 = 0xffff

const read = async (archive: Blob, from: number, to: number) =>
  new DataView(await archive.slice(from, to).arrayBuffer())

/**
 * The files of an archive that holds them as they are, as series are sent, by one reading of its end. Null for any other:
 * it takes zip.js, which knows them all.
 */
export async function readPlainArchive(archive: Blob): Promise<StoredEntry[] | null> {
  const start = Math.max(0, archive.size - TAIL)
  const tail = await read(archive, start, archive.size)
  const end = tail.byteLength - END_SIZE
  // Where a comment should follow, others take these bytes for a part of one, and read the end before it.
  if (end < 0 || tail.getUint32(end, true) !== END || tail.getUint16(end + 20, true)) return null
  const [count, size, offset] = [
    tail.getUint16(end + 10, true),
    tail.getUint32(end + 12, true),
    tail.getUint32(end + 16, true),
  ]
  if (offset + size !== archive.size - END_SIZE) return null // large archives have another end
  // Others read fewer files, or another list, where these numbers say so.
  if (tail.getUint32(end + 4, true) || tail.getUint16(end + 8, true) !== count || count === MAX_16) return null
  const list =
    offset < start ? await read(archive, offset, offset + size) : new DataView(tail.buffer, offset - start, size)
  return listEntries(archive, list, count, offset)
}

function listEntries(archive: Blob, list: DataView, count: number, end: number): StoredEntry[] | null {
  const entries: StoredEntry[] = []
  let at = 0
  /** Where the next file begins when nothing stands between them: then a content begins right behind its name. */
  let place = 0
  let isDense = true
  for (let i = 0; i < count; i++) {
    if (at + ROW_SIZE > list.byteLength || list.getUint32(at, true) !== ROW) return null
    const short = (field: number) => list.getUint16(at + field, true)
    const [size, offset] = [list.getUint32(at + 24, true), list.getUint32(at + 42, true)]
    const nameLength = short(28)
    const next = at + ROW_SIZE + nameLength + short(30) + short(32)
    // What stands behind a name can give the file another one, and make it a folder.
    const isPlain = short(10) === 0 && !(short(8) & ENCRYPTED) && !short(30) && list.getUint32(at + 20, true) === size
    if (!isPlain || !nameLength || next > list.byteLength || offset + size > end) return null
    const start = offset + HEADER_SIZE + nameLength
    const isFolder = list.getUint8(at + ROW_SIZE + nameLength - 1) === SLASH
    // Nobody opens folders: one behind an image could stand inside it.
    isDense &&= offset === place && !(isFolder && entries.length)
    place = start + size
    if (!isFolder) entries.push({ archive, offset, size, start })
    at = next
  }
  if (at !== list.byteLength) return null
  return isDense && place === end ? entries : entries.map(({ offset, size }) => ({ archive, offset, size }))
}
