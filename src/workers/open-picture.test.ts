/*
 * Gives `readJpegSize` short handwritten JPEG starts and expects the size, or null where the frame
 * is cut off, can't be reached or has no height.
 */
import { expect, test } from 'vitest'
import { readJpegSize } from 'src/core/media/picture-size'

const START = [0xff, 0xd8]
const NOTES = [0xff, 0xe1, 0, 4, 9, 9]
const TABLE = [0xff, 0xc4, 0, 3, 9]
/**
 * Height stands before width, high byte first: 0x07d0 is 2000, 0x0bb8 is 3000.
 */
const FRAME = [0xff, 0xc2, 0, 11, 8, 0x07, 0xd0, 0x0b, 0xb8, 3, 0, 0, 0]

test.each([
  ['after notes and tables', [...START, ...NOTES, ...TABLE, ...FRAME], { width: 3000, height: 2000 }],
  ['of a file that ends before it', [...START, ...NOTES, ...FRAME.slice(0, 6)], null],
  ['of something else', [...START, 1, 2, 3, 4, 5, 6, 7, 8, 9], null],
  ['behind a part that has no length', [...START, 0xff, 0xe1, 0, 0, ...FRAME], null],
  ['that is told at the end', [...START, 0xff, 0xc0, 0, 11, 8, 0, 0, 0x0b, 0xb8, 3, 0, 0, 0], null],
])('the size of a picture %s', (_, bytes, size) => {
  expect(readJpegSize(new Uint8Array(bytes))).toEqual(size)
})
