/*
 * Holds the time limits of recordings and builds the options of a MediaRecorder; the caller brings
 * the check for supported types.
 */
import { AttachmentType } from 'src/core/media/file-types'
import { CAMERA_RESOLUTIONS, type CameraResolution } from 'src/core/media/media-enums'

const MINUTE = 60_000

export const CAPTURE_LIMITS = {
  [AttachmentType.Video]: 5 * MINUTE,
  [AttachmentType.Audio]: 30 * MINUTE,
} as const

/**
 * Taken from the keys of the limits, so a type added there needs an entry in MIME_TYPES too.
 */
export type RecordedType = keyof typeof CAPTURE_LIMITS

const MIME_TYPES: Readonly<Record<RecordedType, string>> = {
  [AttachmentType.Video]: 'video/webm;codecs=vp8,opus',
  [AttachmentType.Audio]: 'audio/webm',
}

const AUDIO_RECORDING_BITRATE = 64_000
/** For pictures of at least so many pixels. */
const VIDEO_RECORDING_BITRATES = [
  { pixels: 3_700_000, bitrate: 9_000_000 },
  { pixels: 2_100_000, bitrate: 6_600_000 },
  { pixels: 1_200_000, bitrate: 3_300_000 },
  { pixels: 400_000, bitrate: 1_700_000 },
  { pixels: 0, bitrate: 800_000 },
]

/** A browser that doesn't write this format takes its own. */
export function getRecorderOptions(
  type: RecordedType,
  resolution: CameraResolution,
  isSupported: (mimeType: string) => boolean,
): MediaRecorderOptions {
  const { width, height } = CAMERA_RESOLUTIONS[resolution]
  // find takes the first row that fits, so the rows must go from large to small, and the last one,
  // with 0, fits everything. 1280 × 720 = 921,600 pixels misses 1,200,000 and gets 1,700,000.
  return {
    ...(isSupported(MIME_TYPES[type]) && { mimeType: MIME_TYPES[type] }),
    audioBitsPerSecond: AUDIO_RECORDING_BITRATE,
    videoBitsPerSecond: VIDEO_RECORDING_BITRATES.find(({ pixels }) => width * height >= pixels)!.bitrate,
  }
}
