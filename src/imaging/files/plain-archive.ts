/** A file in an archive; `crc` is the checksum of its content. */
export type PlainEntry = { name: string; content?: Blob; crc?: number }

const LOCAL_HEADER = 0x04034b50
const CENTRAL_HEADER = 0x02014b50
const END = 0x06054b50
const LARGE_END = 0x06064b50
const LARGE_END_PLACE = 0x07064b50
const VERSION = 20
/** Needed for sizes and numbers that the older fields can't hold. */
const LARGE_VERSION = 45
const UTF8_NAMES = 0x0800
const DIRECTORY = 0x10
const MAX_16 = 0xffff
const MAX_32 = 0xffffffff

type Field = readonly [bytes: 2 | 4 | 8, value: number]

function pack(...fields: Field[]): Uint8Array<ArrayBuffer> {
  const view = new DataView(new ArrayBuffer(fields.reduce((sum, [bytes]) => sum + bytes, 0)))
  let offset = 0
  for (const [bytes, value] of fields) {
    if (bytes === 2) view.setUint16(offset, value, true)
    else if (bytes === 4) view.setUint32(offset, value, true)
    else view.setBigUint64(offset, BigInt(value), true)
    offset += bytes
  }
  return new Uint8Array(view.buffer)
}

/** Day and time as old discs have them, of local time from 1980 on. */
function packTime(date: Date): [time: Field, day: Field] {
  const time = (date.getHours() << 11) | (date.getMinutes() << 5) | (date.getSeconds() >> 1)
  const day = (Math.max(0, date.getFullYear() - 1980) << 9) | ((date.getMonth() + 1) << 5) | date.getDate()
  return [
    [2, time],
    [2, day],
  ]
}

/** Numbers that are too large for their field stand in a list behind the name, in this order. */
function packLarge(values: readonly number[]): Uint8Array<ArrayBuffer> {
  const large = values.filter(value => value >= MAX_32)
  return large.length ? pack([2, 1], [2, large.length * 8], ...large.map(value => [8, value] as const)) : pack()
}

/**
 * A ZIP archive that holds its files as they are. Nothing is read or copied: it refers to the given contents. A name that
 * ends in "/" is a folder.
 */
export function composePlainArchive(entries: readonly PlainEntry[], type: string, date = new Date()): Blob {
  const parts: BlobPart[] = []
  const list: BlobPart[] = []
  let offset = 0
  let listSize = 0
  for (const { name, content, crc = 0 } of entries) {
    const size = content?.size ?? 0
    const nameBytes = new TextEncoder().encode(name)
    const limit = (value: number): Field => [4, Math.min(value, MAX_32)]
    const version: Field = [2, size >= MAX_32 || offset >= MAX_32 ? LARGE_VERSION : VERSION]
    const common: Field[] = [version, [2, UTF8_NAMES], [2, 0], ...packTime(date), [4, crc], limit(size), limit(size)]
    const sizes = packLarge([size, size])
    const header = pack([4, LOCAL_HEADER], ...common, [2, nameBytes.length], [2, sizes.length])
    const large = packLarge([size, size, offset])
    const row = pack(
      [4, CENTRAL_HEADER],
      version,
      ...common,
      [2, nameBytes.length],
      [2, large.length],
      ...[0, 0, 0].map(value => [2, value] as const),
      [4, name.endsWith('/') ? DIRECTORY : 0],
      limit(offset),
    )
    parts.push(header, nameBytes, sizes)
    if (content) parts.push(content)
    list.push(row, nameBytes, large)
    offset += header.length + nameBytes.length + sizes.length + size
    listSize += row.length + nameBytes.length + large.length
  }
  const count = entries.length
  const isLarge = count >= MAX_16 || offset >= MAX_32 || listSize >= MAX_32
  const largeEnd = isLarge
    ? [
        pack(
          [4, LARGE_END],
          [8, 44],
          [2, LARGE_VERSION],
          [2, LARGE_VERSION],
          [4, 0],
          [4, 0],
          ...[count, count, listSize, offset].map(value => [8, value] as const),
        ),
        pack([4, LARGE_END_PLACE], [4, 0], [8, offset + listSize], [4, 1]),
      ]
    : []
  const counts = [0, 0, count, count].map(value => [2, Math.min(value, MAX_16)] as const)
  const end = pack([4, END], ...counts, [4, Math.min(listSize, MAX_32)], [4, Math.min(offset, MAX_32)], [2, 0])
  return new Blob([...parts, ...list, ...largeEnd, end], { type })
}
