import { expect, test } from 'vitest'
import { forgetSign } from './signed-bytes'

/** The start of a stream whose pixels have so many parts; the last byte tells of their bits. */
const write = (parts: number, kind: number) => [0xff, 0x4f, 0xff, 0x51, ...Array(36).fill(0), 0, parts, kind]

test.each([
  ['8 bits with a sign', write(1, 0x87), 128, 7],
  ['6 bits with a sign, wrapped up', [0, 0xff, 0x4f, 0, ...write(1, 0x85)], 32, 5],
  ['8 bits', write(1, 7), 0, 7],
  ['12 bits with a sign', write(1, 0x8b), 0, 0x8b],
  ['colours', write(3, 0x87), 0, 0x87],
  ['another way of packing', [0xff, 0xd8, ...Array(60).fill(0x87)], 0, 0x87],
])('pixels of %s', (_, bytes, middle, kind) => {
  const stream = Uint8Array.from(bytes)
  expect(forgetSign(stream)).toBe(middle)
  expect(stream.at(-1)).toBe(kind)
})
