export const HEADER_SIZE = 30
const MARK = 0x04034b50
const NAME_LENGTH = 26
const EXTRA_LENGTH = 28
/** Names are rarely longer, with what stands behind them. */
const USUAL_NAMES = 512

/** A file that lies unpacked in an archive. `start`: where its content begins, unless the archive is an odd one. */
export type StoredEntry = { archive: Blob; offset: number; size: number; start?: number }

/** The file as a part of its archive, and its first bytes, by one reading as a rule. */
export async function openStoredEntry({ archive, offset, size }: StoredEntry, length: number) {
  const bytes = await archive.slice(offset, offset + HEADER_SIZE + USUAL_NAMES + length).arrayBuffer()
  const header = new DataView(bytes)
  if (bytes.byteLength < HEADER_SIZE || header.getUint32(0, true) !== MARK) throw new Error('The archive is damaged')
  const start = HEADER_SIZE + header.getUint16(NAME_LENGTH, true) + header.getUint16(EXTRA_LENGTH, true)
  return {
    start: new Uint8Array(bytes.slice(start, start + Math.min(size, length))),
    /** Cut out when it is asked for: the browser holds up whoever cuts, and few need more than the start. */
    get content() {
      return archive.slice(offset + start, offset + start + size)
    },
  }
}

/** `isRight` knows the file by its first bytes. */
export async function readStoredEntry(
  entry: StoredEntry,
  isRight: (bytes: Uint8Array) => boolean,
): Promise<ArrayBuffer> {
  const { archive, start, size } = entry
  // As a rule it needs no second reading and no copy: large series leave enough to clear away.
  const found = start === undefined ? null : await archive.slice(start, start + size).arrayBuffer()
  return found && isRight(new Uint8Array(found)) ? found : (await openStoredEntry(entry, 0)).content.arrayBuffer()
}
