/*
 * Builds small files byte by byte and checks whether `isPictureTooLarge` finds the size they tell.
 * The helpers make GIF, JPEG and box pieces with sides of 9 or 16,000 points, and the cases string
 * them together behind whatever a reader must step over. 16,000 × 16,000 is 256 million points,
 * above the limit of 110 million, while 9 × 9 is far below it.
 */
import { expect, test } from 'vitest'
import { isPictureTooLarge, readSlice } from './picture-size'

/**
 * A GIF comment of 2 + 1 + 255 + 1 = 259 bytes; forty of them push the picture past the 4096 bytes
 * that are read first.
 */
const NOTE = [0x21, 0xfe, 255, ...new Uint8Array(255).fill(1), 0]
const GIF = [...Buffer.from('GIF89a'), 9, 0, 9, 0, 0, 0, 0]
const PICTURE = [0x2c, 0, 0, 0, 0, 9, 0, 9, 0, 0]
const FRAME = [0xff, 0xc0, 0, 17, 8, 0, 9, 0, 9, 3, ...new Uint8Array(9)]
const HUGE_FRAME = [0xff, 0xc0, 0, 17, 8, 0x3e, 0x80, 0x3e, 0x80, 3, ...new Uint8Array(9)]
/** A reader that takes the next mark for the length of this one jumps to what follows `gap`. */
const hide = (mark: number[], gap = 0xffc0 - 17 - 2) => [...mark, ...HUGE_FRAME, ...new Uint8Array(gap), ...FRAME]

/**
 * The length counts its own four bytes and the four of the name, hence the 8; it is written over
 * the zeros.
 */
const box = (type: string, content: readonly number[]) => {
  const head = Buffer.from(`\0\0\0\0${type}`, 'latin1')
  head.writeUInt32BE(8 + content.length)
  return [...head, ...content]
}
const AVIF = box('ftyp', [...Buffer.from('avif\0\0\0\0avifmif1')])
const size = (side: number) => box('ispe', [0, 0, 0, 0, 0, 0, side >> 8, side & 255, 0, 0, side >> 8, side & 255])
const describe = (side: number) => box('meta', [0, 0, 0, 0, ...box('iprp', box('ipco', size(side)))])
/**
 * In a track header of version 0, the width stands 76 bytes behind the name. Each side has 16 bits
 * of fraction, here the two zeros after it.
 */
const track = (side: number) =>
  box(
    'moov',
    box('trak', box('tkhd', [...new Uint8Array(76), side >> 8, side & 255, 0, 0, side >> 8, side & 255, 0, 0])),
  )

test.each([
  ['a GIF with many notes', [...GIF, ...new Array(40).fill(NOTE).flat(), ...PICTURE]],
  [
    'a JPEG with long notes',
    [0xff, 0xd8, ...new Array(20).fill([0xff, 0xe2, 0xff, 0xff, ...new Uint8Array(65_533)]).flat(), ...FRAME],
  ],
  ['a JPEG with a filled gap', [0xff, 0xd8, 0xff, 0xff, 0xff, ...FRAME]],
  ['an AVIF', [...AVIF, ...describe(9)]],
  ['an AVIF that moves', [...AVIF, ...describe(9), ...track(9)]],
  ['a film', [...box('ftyp', [...Buffer.from('isom\0\0\0\0mp42')]), ...box('mdat', [1, 2, 3])]],
])('%s is as large as it says', async (_, bytes) => {
  // A known kind whose size isn't found counts as infinite, so `false` shows that it was found;
  // the film gets `false` for being no picture.
  expect(await isPictureTooLarge(readSlice(new Blob([Uint8Array.from(bytes)])))).toBe(false)
})

test.each([
  ['behind a mark without a length', [0xff, 0xd8, ...hide([0xff, 0xd0])]],
  ['behind a mark that is none', [0xff, 0xd8, ...hide([0xff, 0x00])]],
  ['behind an empty box', [...AVIF, ...box('free', [...new Uint8Array(5000)]), ...describe(16_000)]],
  [
    'behind more than is read',
    [...AVIF, ...size(9), ...box('free', [...new Uint8Array(2 ** 20)]), ...describe(16_000)],
  ],
  ['in its track', [...AVIF, ...describe(9), ...track(16_000)]],
])('a picture that tells its size %s is too large', async (_, bytes) => {
  expect(await isPictureTooLarge(readSlice(new Blob([Uint8Array.from(bytes)])))).toBe(true)
})

test.each([
  ['JPEG XL', '\xff\n\xfa\x1f'],
  ['PDF', '%PDF-1.4'],
])('of kinds that only some browsers draw there are no previews: %s', async (_, start) => {
  const read = readSlice(new Blob([Buffer.from(start, 'latin1')]))
  // As a preview, a rare kind counts as infinite; otherwise it is of no known kind and counts as
  // 0.
  expect([await isPictureTooLarge(read, true), await isPictureTooLarge(read)]).toEqual([true, false])
})
