/*
 * Builds recordings from hexadecimal elements, each an id, a size and its content, and compares
 * the bytes that `setWebmDuration` returns. What it leaves alone must come back as the same
 * object, not as a copy.
 */
import { expect, it } from 'vitest'
import { setWebmDuration } from './webm-duration'

const toBytes = (hex: string) => Buffer.from(hex.replaceAll(' ', ''), 'hex')
const START = '1a45dfa3 84 42868101' // the container's own header
/**
 * The leading 01 makes the size eight bytes long, and all ones behind it say that the end is
 * unknown.
 */
const RUNNING = '18538067 01ffffffffffffff'
const SCALE = '2ad7b1 83 0f4240' // a million nanoseconds
const APP = '4d80 82 4142'
const MEDIA = '1f43b675 81 07'
const double = (value: number) => {
  const bytes = Buffer.alloc(8)
  bytes.writeDoubleBE(value)
  return bytes.toString('hex')
}

it.each([
  ['without a length', `1549a966 8c ${SCALE} ${APP}`],
  ['with an empty length', `1549a966 93 ${SCALE} 4489 84 00000000 ${APP}`],
])('a recording %s gets the right one', async (_, info) => {
  const blob = new Blob([toBytes(`${START} ${RUNNING} ${info} ${MEDIA}`)], { type: 'video/webm' })
  const fixed = await setWebmDuration(blob, 1500)
  // The new size is 0x17 = 23: 7 bytes of scale, 5 of `APP` and 11 of duration, which goes to the
  // end.
  const expected = `${START} ${RUNNING} 1549a966 10000017 ${SCALE} ${APP} 4489 88 ${double(1500)} ${MEDIA}`
  expect(Buffer.from(await fixed.arrayBuffer()).toString('hex')).toBe(toBytes(expected).toString('hex'))
  expect(fixed.type).toBe('video/webm')
})

// The film that breaks off promises 12 bytes of description (0x8c) but holds only 7.
it.each([
  ['a finished film', `${START} 18538067 8c 1549a966 87 ${SCALE}`],
  ['something else', '00'.repeat(40)],
  ['nothing', ''],
  ['a film that breaks off', `${START} ${RUNNING} 1549a966 8c ${SCALE}`],
])('leaves %s as it is', async (_, hex) => {
  const blob = new Blob([toBytes(hex)])
  expect(await setWebmDuration(blob, 1500)).toBe(blob)
})
