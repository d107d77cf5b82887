/*
 * Feeds the largest width, height and rate of a camera into the listing and compares the names
 * that come out. Each result is also compared with itself turned round, as order must not count.
 */
import { expect, it } from 'vitest'
import { isSameCapabilities, listCapabilities } from './camera-capabilities'

it.each([
  ['1920x1080@30', 'Low Medium High', 'F6 F15 F30'],
  ['1600x1200@25', 'Low Medium High', 'F6 F15'],
  ['2048x1536@', 'Low Medium High Ultrahigh', ''],
  ['1280x1024@5', 'Low Medium', ''],
  ['640x480@6', 'Low', 'F6'],
  ['320x240@15', '', 'F6 F15'],
  ['7680x4320@60', 'Low Medium High Ultrahigh Superior', 'F6 F15 F30'],
  ['x@', '', ''],
])('a camera of %s offers %s at %s', (maxima, resolutions, framerates) => {
  // A part without a number leaves max undefined, as if the camera had not told it: '2048x1536@'
  // has a size but no rate.
  const [width, height, frameRate] = maxima.split(/[x@]/).map(max => ({ max: Number(max) || undefined }))
  const offered = listCapabilities({ width, height, frameRate })
  expect([offered.resolutions.join(' '), offered.framerates.join(' ')]).toEqual([resolutions, framerates])
  const turned = { resolutions: offered.resolutions.toReversed(), framerates: offered.framerates.toReversed() }
  expect(isSameCapabilities(offered, turned)).toBe(true)
})
