/*
 * Checks that sizes beyond what the file tells are refused, both as plain numbers and as read from
 * the head of a JPEG 2000 stream.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { checkPackedSize, checkStreamSize } from './packed-size'

const FILE = { rows: 32, columns: 32 }

// The area counts, not each side: 32 × 32 is 1024 and passes, 33 × 32 is 1056 and fails. Five
// parts fail at any size.
test('packed pixels of more than their file tells are refused', () => {
  const check = (width: number, parts: number) => () => checkPackedSize({ width, height: 32, parts }, FILE)
  for (const [width, parts] of [
    [32, 1],
    [32, 3],
    [0, 1],
  ])
    expect(check(width, parts)).not.toThrow()
  for (const [width, parts] of [
    [33, 1],
    [32, 5],
  ])
    expect(check(width, parts)).toThrow(/pixels/)
})

test.each(['jpeg-2000', 'jpeg-2000-colours', 'high-throughput'])(
  'so are those of %s, wherever its stream begins',
  name => {
    const file = readFileSync(`e2e/images/${name}.dcm`)
    const start = file.indexOf(Buffer.from('ff4fff51', 'hex'))
    const check = (from: number) => () => checkStreamSize(file.subarray(from), FILE)
    for (const from of [0, start]) expect(check(from)).not.toThrow()
    // Eight bytes after the marker stands the right end of the image, high byte first. The left
    // one is 0 here, so the width becomes 16000.
    file.writeUInt32BE(16_000, start + 8)
    for (const from of [0, start]) expect(check(from)).toThrow('It has 16000 × 32 pixels')
  },
)
