type File = { rows: number; columns: number }
type Found = { width: number; height: number; parts: number }

/** Colours, and how much of what lies behind can be seen. */
const MOST_PARTS = 4

/** Fails for packed pixels that are more than their file tells: to unpack a few bytes could take hours, and all memory. */
export function checkPackedSize({ width, height, parts }: Found, { rows, columns }: File) {
  if (width * height > rows * columns || parts > MOST_PARTS) throw new Error(`It has ${width} × ${height} pixels`)
}

/** How a JPEG 2000 stream begins: with its size. */
const START = [0xff, 0x4f, 0xff, 0x51]
/** From there to the length of that part, to both ends of the image, to both starts, and to how many parts a pixel has. */
const [LENGTH, RIGHT, BOTTOM, LEFT, TOP, PARTS, END] = [4, 8, 12, 16, 20, 40, 42]

/** The same for JPEG 2000, before it is unpacked. What lies around the stream may look like one. */
export function checkStreamSize(stream: Uint8Array, file: File) {
  const view = new DataView(stream.buffer, stream.byteOffset, stream.byteLength)
  for (let at = stream.indexOf(START[0]); at >= 0 && at + END <= stream.length; at = stream.indexOf(START[0], at + 1)) {
    if (START.some((byte, i) => stream[at + i] !== byte)) continue
    const parts = view.getUint16(at + PARTS)
    if (view.getUint16(at + LENGTH) !== 38 + 3 * parts) continue // these are pixels
    const measure = (end: number, start: number) => view.getUint32(at + end) - view.getUint32(at + start)
    checkPackedSize({ width: measure(RIGHT, LEFT), height: measure(BOTTOM, TOP), parts }, file)
  }
}
