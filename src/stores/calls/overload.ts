/*
 * Finds out whether this device is too slow at encoding the video it sends or at decoding what it
 * receives. The statistics are running totals, so `isOverloaded` compares each picture with its
 * figures from the previous look, which the caller keeps in `samples` and must pass in again. A
 * first look therefore only stores figures, unless the record itself names the processor as the
 * limit.
 */
import type { CallStats } from './traffic'

type Frames = { ssrc: number; mid: string; timestamp: number; frameWidth?: number; frameHeight?: number }
type SentFrames = Frames & { framesEncoded: number; totalEncodeTime: number; qualityLimitationReason?: string }
type ReceivedFrames = Frames & { framesReceived: number; framesDropped: number }

/** The last figures of each picture, by its key. */
export type VideoSamples = Map<string, SentFrames | ReceivedFrames>

const FULL_ENCODER = 0.9
const MAX_DROPPED_SHARE = 0.3
const USUAL_FRAME_RATE = 30

const hasSameSize = (a: Frames, b: Frames) => a.frameWidth === b.frameWidth && a.frameHeight === b.frameHeight

/** Each picture takes nearly as long as there is until the next. */
function isEncoderFull(now: SentFrames, before: SentFrames) {
  const frames = now.framesEncoded - before.framesEncoded
  const encodeSeconds = now.totalEncodeTime - before.totalEncodeTime
  const ms = now.timestamp - before.timestamp
  if (frames <= 0 || encodeSeconds <= 0 || ms <= 0) return false
  const frameRate = frames / (ms / 1000) || USUAL_FRAME_RATE
  // With 60 frames in 3000 ms a new one is due every 50 ms, so more than 45 ms of encoding per
  // frame counts as full.
  return (encodeSeconds / frames) * 1000 > FULL_ENCODER * (1000 / frameRate)
}

function isDecoderLate(now: ReceivedFrames, before: ReceivedFrames) {
  const received = now.framesReceived - before.framesReceived
  const dropped = now.framesDropped - before.framesDropped
  // 60 received and 30 dropped since the last look make 30 / 90, about 0.33, which is too many; 20
  // dropped make 0.25, which is not.
  return dropped > 0 && received + dropped > 0 && dropped / (received + dropped) > MAX_DROPPED_SHARE
}

const DIRECTIONS = [
  {
    type: 'outbound-rtp',
    prefix: 'out_',
    needs: ['framesEncoded', 'totalEncodeTime'],
    isAtOnce: (now: SentFrames) => now.qualityLimitationReason === 'cpu',
    isOverloaded: isEncoderFull,
  },
  {
    type: 'inbound-rtp',
    prefix: 'in_',
    needs: ['framesReceived', 'framesDropped'],
    isAtOnce: () => false,
    isOverloaded: isDecoderLate,
  },
] as const

/** Whether this device falls behind with the pictures of one link; keeps what the next look is compared with. */
export function isOverloaded(stats: CallStats, linkId: string, samples: VideoSamples): boolean {
  for (const { type, prefix, needs, isAtOnce, isOverloaded } of DIRECTIONS) {
    for (const record of Object.values(stats[type] ?? {})) {
      // A total of 0 counts as absent too: a received picture without any dropped frame so far is
      // neither judged nor stored.
      if (record.kind !== 'video' || !record.ssrc || !record.mid || !needs.every(field => record[field])) continue
      const now = record as unknown as SentFrames & ReceivedFrames
      const key = `${prefix}${linkId}_${now.ssrc}`
      const before = samples.get(key) as typeof now | undefined
      // After a change of size the old figures are no measure for the new ones, which then only
      // become the next basis.
      if (isAtOnce(now) || (before && hasSameSize(now, before) && isOverloaded(now, before))) {
        // Forgets all links, so the next look has to collect a new basis before it can compare
        // again.
        samples.clear()
        return true
      }
      samples.set(key, now)
    }
  }
  return false
}
