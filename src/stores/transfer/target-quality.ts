import { DEFAULT_PRIORITY } from 'src/core/records/job-enums'

/** How good the link to one device of one user is: 1 (best) to 9; at 9 it rests after each time-out. */
export type TargetQuality = { quality: number; unblockAt: number | null; blocksCount: number }

/** One look at a link; `speed` in milliseconds for each MiB. */
export type QualityCheckpoint = { quality: number; speed?: number }

const MAX_TARGET_QUALITY = 9
/** How long a target rests, by how often it has rested before. */
const CHANNEL_BLOCK_MINUTES = [0.5, 1, 5, 10, 20]
export const UNBLOCK_CHECK_MS = CHANNEL_BLOCK_MINUTES[0] * 60_000
export const MAX_QUALITY_CHECKPOINTS = 10

const DEFAULT_TARGET_QUALITY: TargetQuality = { quality: DEFAULT_PRIORITY, unblockAt: null, blocksCount: 0 }

type Timeouts = { connectionTimeout: number; pingTimeout: number; binaryMessageTimeout: number }

/** Milliseconds by quality; the last column is also the scale on which the speed of a link is rated (for each MiB). */
export const QUALITY_TIMEOUTS: Readonly<Record<number, Timeouts>> = {
  1: { connectionTimeout: 3000, pingTimeout: 200, binaryMessageTimeout: 100 },
  2: { connectionTimeout: 4000, pingTimeout: 400, binaryMessageTimeout: 200 },
  3: { connectionTimeout: 5000, pingTimeout: 600, binaryMessageTimeout: 500 },
  4: { connectionTimeout: 6000, pingTimeout: 800, binaryMessageTimeout: 1000 },
  5: { connectionTimeout: 7000, pingTimeout: 1200, binaryMessageTimeout: 2000 },
  6: { connectionTimeout: 8000, pingTimeout: 1600, binaryMessageTimeout: 4000 },
  7: { connectionTimeout: 10_000, pingTimeout: 2000, binaryMessageTimeout: 8000 },
  8: { connectionTimeout: 12_000, pingTimeout: 4000, binaryMessageTimeout: 16_000 },
  9: { connectionTimeout: 15_000, pingTimeout: 8000, binaryMessageTimeout: 32_000 },
}

/** What a sender hands over with a segment, to have the link rated by it. */
export const SEGMENT_TIMEOUTS: readonly number[] = Object.values(QUALITY_TIMEOUTS).map(row => row.binaryMessageTimeout)
export const RECEIVER_IDLE_TIMEOUT_MS = QUALITY_TIMEOUTS[MAX_TARGET_QUALITY].binaryMessageTimeout

const MIB = 1_048_576
const MIN_ANSWER_WAIT_MS = 2000
const RATED_WAIT_FACTOR = 4

export const getResponseWait = (quality: number, itemsCount: number) =>
  QUALITY_TIMEOUTS[quality].pingTimeout + 50 * itemsCount

/** One silent receiver of many must not hold up the others; what is stored meanwhile needn't be sent again. */
const MAX_CONTENT_WAIT_MS = 60_000

export const getContentWait = (quality: number, slicesCount: number, receiversCount: number) =>
  Math.min(MAX_CONTENT_WAIT_MS, QUALITY_TIMEOUTS[quality].pingTimeout * (slicesCount + 0.5 * receiversCount))

/**
 * A good link answers within its row of the table most of the time, not always: what rates it must not be what gives
 * it up.
 */
export const getPatience = (duration: number, rated: boolean) =>
  Math.max(MIN_ANSWER_WAIT_MS, rated ? duration * RATED_WAIT_FACTOR : duration)

/** Slower than the whole scale is as bad as it gets. */
export function rateTransfer(milliseconds: number, bytes: number, bounds: readonly number[]): QualityCheckpoint {
  const speed = (milliseconds * MIB) / bytes
  const position = bounds.findIndex(bound => bound >= speed)
  return { quality: position < 0 ? MAX_TARGET_QUALITY : position + 1, speed }
}

const roundedMean = (values: readonly number[]) =>
  values.length ? Math.round(values.reduce((sum, value) => sum + value, 0) / values.length) : 0

/** A job that measured nothing has at least shown that the link works. */
export const getMeanQuality = (checkpoints: readonly QualityCheckpoint[]) =>
  checkpoints.length > 1
    ? roundedMean(checkpoints.map(({ quality }) => quality))
    : Math.min(checkpoints[0].quality, DEFAULT_PRIORITY)

export const getMeanSpeed = (checkpoints: readonly QualityCheckpoint[]) =>
  roundedMean(checkpoints.flatMap(({ speed }) => speed ?? []))

export const getTargetQuality = (targets: ReadonlyMap<string, TargetQuality>, id: string): TargetQuality =>
  targets.get(id) ?? DEFAULT_TARGET_QUALITY

/** `times`: how often it has rested before. */
export const getRestEnd = (times: number, now: number) =>
  now + CHANNEL_BLOCK_MINUTES[Math.min(times, CHANNEL_BLOCK_MINUTES.length - 1)] * 60_000

export function worsenQuality({ quality, blocksCount }: TargetQuality, now: number): TargetQuality {
  if (quality < MAX_TARGET_QUALITY) return { quality: quality + 1, unblockAt: null, blocksCount }
  return { quality, unblockAt: getRestEnd(blocksCount, now), blocksCount: blocksCount + 1 }
}
