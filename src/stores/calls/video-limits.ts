import { StreamQuality } from 'src/core/records/call-enums'
import type { Size, StreamSizes } from './channel-messages'

/** What a sender of pictures is told: how many times smaller they go out, and whether any do. */
export type VideoLimit = { scaleResolutionDownBy: number; active: boolean }

const { Stop, Low, Medium, High } = StreamQuality
const QUALITIES = Object.values(StreamQuality)

export const STREAM_QUALITY_ENCODINGS: Readonly<Record<StreamQuality, VideoLimit>> = {
  [Stop]: { scaleResolutionDownBy: 1.5, active: false },
  [Low]: { scaleResolutionDownBy: 3, active: true },
  [Medium]: { scaleResolutionDownBy: 1.5, active: true },
  [High]: { scaleResolutionDownBy: 1, active: true },
}

/** Nothing smaller is sent: a face could not be told from another. */
const MIN_SIZE = { width: 256, height: 144 }
const UNKNOWN_CAP = 99

export const getSmallestQuality = (a: StreamQuality, b: StreamQuality): StreamQuality =>
  QUALITIES[Math.min(QUALITIES.indexOf(a), QUALITIES.indexOf(b))]

/** One step up or down; at the end it stays. */
export const stepQuality = (quality: StreamQuality, step: 1 | -1): StreamQuality =>
  QUALITIES[QUALITIES.indexOf(quality) + step] ?? quality

export const isBelow = (a: StreamQuality, b: StreamQuality) => QUALITIES.indexOf(a) < QUALITIES.indexOf(b)

export function getQualityFromScaleResolutionDown(factor: number): StreamQuality {
  if (factor >= STREAM_QUALITY_ENCODINGS[Low].scaleResolutionDownBy) return Low
  return factor >= STREAM_QUALITY_ENCODINGS[Medium].scaleResolutionDownBy ? Medium : High
}

function getFitRatio({ width, height }: Size, tile: Pick<StreamSizes, 'width' | 'height' | 'cover'>) {
  if (!tile.width || !tile.height) return 1
  const ratios = [width / tile.width, height / tile.height]
  return Math.round((tile.cover ? Math.min(...ratios) : Math.max(...ratios)) * 100) / 100
}

/**
 * The picture goes out no larger than the tile that shows it, and no better than asked for or than this device manages.
 * `track` is null while the size is unknown.
 */
export function getVideoLimit(
  track: Size | null,
  wanted: Omit<StreamSizes, 'visible'>,
  cpuLevel: StreamQuality,
): VideoLimit {
  if (wanted.quality === Stop || cpuLevel === Stop) return STREAM_QUALITY_ENCODINGS[Stop]
  const cap = track ? Math.max(Math.min(track.width / MIN_SIZE.width, track.height / MIN_SIZE.height), 1) : UNKNOWN_CAP
  const factor = Math.max(
    STREAM_QUALITY_ENCODINGS[cpuLevel].scaleResolutionDownBy,
    STREAM_QUALITY_ENCODINGS[wanted.quality].scaleResolutionDownBy,
    track ? getFitRatio(track, wanted) : 1,
  )
  return { active: true, scaleResolutionDownBy: Math.min(factor, cap) }
}
