const EXPLICIT = '1.2.840.10008.1.2.1'
const IMPLICIT = '1.2.840.10008.1.2'
const BIG_ENDIAN = '1.2.840.10008.1.2.2'
const IDENTIFYING = 0x0008
/** Elements that stand at the start of every image; the first of them is never long. */
const LAST_ELEMENT = 0x0018
const MAX_LENGTH = 64

/** As many bytes are needed to tell. */
export const BARE_START = 8

/**
 * Old programs write images without the mark that they are some, and without the head that says how to read them. Answers
 * how a file is written that begins like one; null for all others, also for those with a head.
 */
export function findBareSyntax(start: Uint8Array): string | null {
  if (start.length < BARE_START) return null
  const view = new DataView(start.buffer, start.byteOffset, BARE_START)
  const isExplicit = start[4] >= 65 && start[4] <= 90 && start[5] >= 65 && start[5] <= 90 // two capital letters
  for (const isLittle of [true, false]) {
    if (view.getUint16(0, isLittle) !== IDENTIFYING || view.getUint16(2, isLittle) > LAST_ELEMENT) continue
    if (isExplicit) return isLittle ? EXPLICIT : BIG_ENDIAN
    const length = view.getUint32(4, true)
    return isLittle && length > 0 && length <= MAX_LENGTH && length % 2 === 0 ? IMPLICIT : null
  }
  return null
}

const MARK = 'DICM'
const MARK_START = 128

/** By its first bytes. */
export async function isImage(file: Blob): Promise<boolean> {
  const start = new Uint8Array(await file.slice(0, MARK_START + MARK.length).arrayBuffer())
  return String.fromCharCode(...start.subarray(MARK_START)) === MARK || findBareSyntax(start) !== null
}
