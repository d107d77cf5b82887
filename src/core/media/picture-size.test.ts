import { expect, test } from 'vitest'
import { isPictureTooLarge, readSlice } from './picture-size'

const NOTE = [0x21, 0xfe, 255, ...new Uint8Array(255).fill(1), 0]
const GIF = [...Buffer.from('GIF89a'), 9, 0, 9, 0, 0, 0, 0]
const PICTURE = [0x2c, 0, 0, 0, 0, 9, 0, 9, 0, 0]
const FRAME = [0xff, 0xc0, 0, 17, 8, 0, 9, 0, 9, 3, ...new Uint8Array(9)]

test.each([
  ['a GIF with many notes', [...GIF, ...new Array(40).fill(NOTE).flat(), ...PICTURE]],
  ['a JPEG with a filled gap', [0xff, 0xd8, 0xff, 0xff, 0xff, ...FRAME]],
])('%s is as large as it says', async (_, bytes) => {
  expect(await isPictureTooLarge(readSlice(new Blob([Uint8Array.from(bytes)])))).toBe(false)
})
