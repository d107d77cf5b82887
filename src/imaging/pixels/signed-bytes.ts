/** How a JPEG 2000 stream begins. */
const START = [0xff, 0x4f, 0xff, 0x51]
/** From there to how many parts a pixel has, and what the values of the first one are. */
const [PARTS, VALUES] = [41, 42]
const SIGN = 0x80

const findStart = (stream: Uint8Array) =>
  stream.findIndex((byte, i) => byte === START[0] && START.every((sought, j) => stream[i + j] === sought))

/**
 * Cornerstone's decoder hands out nothing below 0 of signed bytes. Once their stream says that they have no sign, it counts
 * them from the middle of their range on: answers that middle, or 0 for what it reads right.
 */
export function forgetSign(stream: Uint8Array): number {
  const start = findStart(stream)
  const bits = stream[start + VALUES] - SIGN + 1
  if (start < 0 || stream[start + PARTS] !== 1 || bits < 1 || bits > 8) return 0
  stream[start + VALUES] -= SIGN
  return 2 ** (bits - 1)
}
