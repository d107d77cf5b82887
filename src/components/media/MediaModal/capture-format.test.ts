/*
 * Checks the video bitrate chosen for each listed resolution, and that a type the browser refuses
 * is left out of the options.
 */
import { expect, it } from 'vitest'
import { AttachmentType } from 'src/core/media/file-types'
import { CameraResolution } from 'src/core/media/media-enums'
import { getRecorderOptions } from './capture-format'

const { Video, Audio } = AttachmentType

it.each([
  [CameraResolution.Low, 800_000],
  [CameraResolution.Medium, 1_700_000],
  [CameraResolution.High, 3_300_000],
  [CameraResolution.Ultrahigh, 6_600_000],
  [CameraResolution.Superior, 9_000_000],
])('films of the resolution %s take %i bits a second', (resolution, videoBitsPerSecond) => {
  // Only the named field is compared; the other options are free to differ.
  expect(getRecorderOptions(Video, resolution, () => true)).toMatchObject({ videoBitsPerSecond })
})

it('a browser that does not write the format chooses one by itself', () => {
  // For false there is no mimeType key at all, which reads as undefined.
  const types = [true, false].map(isKnown => getRecorderOptions(Audio, CameraResolution.Low, () => isKnown).mimeType)
  expect(types).toEqual(['audio/webm', undefined])
})
