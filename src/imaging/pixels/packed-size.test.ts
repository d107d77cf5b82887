import { expect, test } from 'vitest'
import { checkJpegSize } from './jpeg-segments'

const TABLE = [0xff, 0xc4, 0, 7, 9, 9, 9, 9, 9]
const frame = (...size: number[]) => [0xff, 0xc3, 0, 8, 12, ...size, 1]

const check = (segment: number[]) => () =>
  checkJpegSize(Uint8Array.from([0xff, 0xd8, ...TABLE, ...segment, 0xff, 0xda]), { rows: 256, columns: 9 })

test('a JPEG that tells another size than its file is refused', () => {
  for (const segment of [frame(1, 0, 0, 9), []]) expect(check(segment)).not.toThrow()
  for (const segment of [frame(1, 0, 0, 10), frame(255, 255, 255, 255)]) expect(check(segment)).toThrow(/pixels/)
})
