const SEGMENT = 0x18538067
const INFO = 0x1549a966
const TIMECODE_SCALE = 0x2ad7b1
const DURATION = 0x4489
/** The description stands at the very start. */
const HEAD_BYTES = 4096
const NANOSECONDS_IN_MS = 1e6

type Element = { id: number; start: number; content: number; end: number; hasEnd: boolean }

/** An element of the container: its id and size tell their own lengths by their leading zeros. */
function readElement(bytes: Uint8Array, start: number): Element | null {
  const readNumber = (at: number, keepsMark: boolean) => {
    const length = Math.clz32(bytes[at]) - 23
    if (!(at < bytes.length) || length > 8 || at + length > bytes.length) return null
    let value = keepsMark ? bytes[at] : bytes[at] & (0xff >> length)
    let isOpen = !keepsMark && value === 0xff >> length
    for (let i = 1; i < length; i++) {
      value = value * 256 + bytes[at + i]
      isOpen &&= bytes[at + i] === 0xff
    }
    return { value, isOpen, end: at + length }
  }
  const id = readNumber(start, true)
  const size = id && readNumber(id.end, false)
  if (!size) return null
  const end = size.isOpen ? Infinity : size.end + size.value
  return { id: id.value, start, content: size.end, end, hasEnd: !size.isOpen }
}

function listElements(bytes: Uint8Array, start: number, end: number): Element[] {
  const elements: Element[] = []
  for (let at = start; at < end; ) {
    const element = readElement(bytes, at)
    if (!element) break
    elements.push(element)
    at = element.end
  }
  return elements
}

/**
 * Browsers write recordings without their length: players then show no end, and can't be wound forward. Only the first
 * bytes are read, however long the film is.
 */
export async function setWebmDuration(blob: Blob, milliseconds: number): Promise<Blob> {
  const bytes = new Uint8Array(await blob.slice(0, HEAD_BYTES).arrayBuffer())
  const segment = listElements(bytes, 0, bytes.length).find(({ id }) => id === SEGMENT)
  // A segment with an end was not written while it ran, and names its length.
  if (!segment || segment.hasEnd) return blob
  const info = listElements(bytes, segment.content, bytes.length).find(({ id }) => id === INFO)
  if (!info || info.end > bytes.length) return blob
  const facts = listElements(bytes, info.content, info.end)
  const scale = facts.find(({ id }) => id === TIMECODE_SCALE)
  const nanoseconds = scale
    ? bytes.subarray(scale.content, scale.end).reduce((value, byte) => value * 256 + byte, 0)
    : NANOSECONDS_IN_MS

  const kept = facts.filter(({ id }) => id !== DURATION).map(({ start, end }) => bytes.slice(start, end))
  const duration = new DataView(new ArrayBuffer(11))
  duration.setUint16(0, DURATION)
  duration.setUint8(2, 0x88) // eight bytes follow
  duration.setFloat64(3, (milliseconds * NANOSECONDS_IN_MS) / nanoseconds)
  const size = kept.reduce((sum, { length }) => sum + length, duration.byteLength)
  const head = new DataView(new ArrayBuffer(8))
  head.setUint32(0, INFO)
  head.setUint32(4, 0x10000000 + size)
  return new Blob([blob.slice(0, info.start), head, ...kept, duration, blob.slice(info.end)], { type: blob.type })
}
