const MARK = 0xff
const SCAN = 0xda
const JFIF = 0xe0
const ADOBE = 0xee
/** Of images whose colours can be kept more coarsely than their light. */
const FRAMES = [0xc0, 0xc1, 0xc2]

const ADOBE_LENGTH = 14
const encode = (text: string) => new TextEncoder().encode(text)
/** What some programs write down of red, green and blue, and every browser knows. */
const RED_GREEN_BLUE = Uint8Array.of(MARK, ADOBE, 0, ADOBE_LENGTH, ...encode('Adobe'), 0, 100, 0, 0, 0, 0, 0)

const startsWith = (bytes: Uint8Array, text: string) => encode(text).every((letter, i) => bytes[i] === letter)

/**
 * Without a mark of its own, a JPEG tells by how it keeps its three parts: light is kept finer than the two colours beside it,
 * in more places or more steps, while red, green and blue are kept alike.
 */
function isUnmarkedRgb(jpeg: Uint8Array): boolean {
  let isAlike = false
  for (let at = 2; jpeg[at] === MARK && jpeg[at + 1] !== SCAN; ) {
    const length = jpeg[at + 2] * 256 + jpeg[at + 3]
    const kind = jpeg[at + 1]
    const content = jpeg.subarray(at + 4, at + 2 + length)
    if (kind === JFIF && startsWith(content, 'JFIF')) return false
    if (kind === ADOBE && length >= ADOBE_LENGTH && startsWith(content, 'Adobe')) return false
    if (FRAMES.includes(kind)) {
      const [first, ...others] = [7, 10, 13].map(place => `${content[place]} ${content[place + 1]}`)
      isAlike = others.every(part => part === first)
    }
    at += 2 + length
  }
  return isAlike
}

/** Browsers take every JPEG without a mark for light and two colours. `kind`: what its file says that it holds. */
export const markColours = (jpeg: Uint8Array<ArrayBuffer>, kind: string): Uint8Array<ArrayBuffer>[] =>
  kind === 'RGB' && isUnmarkedRgb(jpeg) ? [jpeg.subarray(0, 2), RED_GREEN_BLUE, jpeg.subarray(2)] : [jpeg]
