import { listSegments } from './jpeg-segments'

const JFIF = 0xe0
const ADOBE = 0xee
/** Of images whose colours can be kept more coarsely than their light. */
const FRAMES = [0xc0, 0xc1, 0xc2]

const ADOBE_LENGTH = 14
const encode = (text: string) => new TextEncoder().encode(text)
/** What some programs write down of red, green and blue, and every browser knows. */
const RED_GREEN_BLUE = Uint8Array.of(0xff, ADOBE, 0, ADOBE_LENGTH, ...encode('Adobe'), 0, 100, 0, 0, 0, 0, 0)

const startsWith = (bytes: Uint8Array, text: string) => encode(text).every((letter, i) => bytes[i] === letter)

/**
 * Without a mark of its own, a JPEG tells by how it keeps its three parts: light is kept finer than the two colours beside it,
 * in more places or more steps, while red, green and blue are kept alike.
 */
function isUnmarkedRgb(jpeg: Uint8Array): boolean {
  let isAlike = false
  for (const { kind, content } of listSegments(jpeg)) {
    if (kind === JFIF && startsWith(content, 'JFIF')) return false
    if (kind === ADOBE && content.length >= ADOBE_LENGTH - 2 && startsWith(content, 'Adobe')) return false
    if (!FRAMES.includes(kind)) continue
    const [first, ...others] = [7, 10, 13].map(place => `${content[place]} ${content[place + 1]}`)
    isAlike = others.every(part => part === first)
  }
  return isAlike
}

/** Browsers take every JPEG without a mark for light and two colours. `kind`: what its file says that it holds. */
export const markColours = (jpeg: Uint8Array<ArrayBuffer>, kind: string): Uint8Array<ArrayBuffer>[] =>
  kind === 'RGB' && isUnmarkedRgb(jpeg) ? [jpeg.subarray(0, 2), RED_GREEN_BLUE, jpeg.subarray(2)] : [jpeg]
