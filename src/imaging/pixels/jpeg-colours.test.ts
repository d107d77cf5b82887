/*
 * Builds tiny JPEGs byte by byte and checks when markColours puts an Adobe mark into them. That is
 * expected only where the file says RGB, the three parts are kept alike, and no JFIF or full Adobe
 * segment speaks already. Otherwise the bytes must come back as they were.
 */
import { expect, test } from 'vitest'
import { markColours } from './jpeg-colours'

/**
 * The length counts its own two bytes but not the marker. Its high byte is fixed at 0, so content
 * can have at most 253 bytes.
 */
const segment = (kind: number, content: readonly number[]) => [0xff, kind, 0, content.length + 2, ...content]
const letters = (text: string) => [...new TextEncoder().encode(text)]
/** How finely each of the three parts is kept: its places, and the table of its steps. */
const frame = (...parts: [places: number, steps: number][]) =>
  segment(0xc0, [8, 0, 9, 0, 9, 3, ...parts.flatMap(([places, steps], i) => [i, places, steps])])
/**
 * Six bytes come before the parts, so their places and steps stand from 7, 10 and 13 of the
 * content, where isUnmarkedRgb compares them.
 */
const ALIKE = frame([0x11, 0], [0x11, 0], [0x11, 0])
/**
 * Twelve bytes of content, the least that counts as this mark; the five bare letters in a case
 * below are too few.
 */
const ADOBE = segment(0xee, [...letters('Adobe'), 0, 100, 0, 0, 0, 0, 1])

test.each<[string, number[], string, boolean]>([
  ['alike', ALIKE, 'RGB', true],
  [
    'alike, beside marks of other things',
    [...segment(0xe0, letters('AVI1\0')), ...segment(0xee, letters('Adobe')), ...ALIKE],
    'RGB',
    true,
  ],
  ['alike in a file that knows of light and two colours', ALIKE, 'YBR_FULL_422', false],
  ['in fewer places', frame([0x22, 0], [0x11, 0], [0x11, 0]), 'RGB', false],
  ['in fewer steps', frame([0x11, 0], [0x11, 1], [0x11, 1]), 'RGB', false],
  ['alike, with a mark of light and two colours', [...segment(0xe0, letters('JFIF\0')), ...ALIKE], 'RGB', false],
  ['alike, with a mark that tells which', [...ALIKE, ...ADOBE], 'RGB', false],
  ['in one part', segment(0xc0, [8, 0, 9, 0, 9, 1, 1, 0x11, 0]), 'YBR_FULL', false],
])('a JPEG that keeps its colours %s', (_, segments, kind, isMarked) => {
  const jpeg = Uint8Array.from([0xff, 0xd8, ...segments, ...segment(0xda, []), 1, 2, 3])
  const whole = Buffer.concat(markColours(jpeg, kind))
  const mark = [...segment(0xee, [...letters('Adobe'), 0, 100, 0, 0, 0, 0, 0])]
  expect([...whole]).toEqual(isMarked ? [0xff, 0xd8, ...mark, ...jpeg.subarray(2)] : [...jpeg])
})
