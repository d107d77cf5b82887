/*
 * Checks `inflate` at the edge of its limit and with damaged input.
 */
import { deflateRawSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { inflate } from './inflate'

const SIZE = 5_000_000
/**
 * Large enough to come out in five chunks of up to 1 MiB, so joining them is tested too.
 */
const packed = deflateRawSync(new Uint8Array(SIZE).fill(7))

test('what is unpacked stands behind its start, and may fill all the room that there is', () => {
  // Two bytes of start and 5,000,000 unpacked meet the limit exactly; one less is refused below.
  const whole = inflate(packed, SIZE + 2, Uint8Array.of(1, 2))
  expect([whole.length, ...whole.subarray(0, 4), whole.at(-1)]).toEqual([SIZE + 2, 1, 2, 7, 7, 7])
})

test.each([
  ['more than there is room for', packed, SIZE + 1, /more than 5000001 bytes/],
  ['less than was packed', packed.subarray(0, -10), SIZE + 2, /buffer error/],
  ['nothing that was packed', Uint8Array.of(255, 255, 255), SIZE + 2, /invalid/],
])('%s is refused', (_, bytes, limit, reason) => {
  expect(() => inflate(bytes, limit, Uint8Array.of(1, 2))).toThrow(reason)
})
