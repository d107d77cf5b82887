/*
 * Turns the statistics of a peer connection into figures for each stream and direction. A raw
 * report is first grouped by type and id; two such readings are then compared, because the
 * browser's counters only run on and a speed needs a difference. The media's place in the session
 * description links a record to its stream, so the table of places and the table of codes have to
 * agree. Nothing is kept here between calls: the caller holds the previous reading.
 */
import { StreamType } from 'src/core/records/call-enums'
import { formatFileSize } from 'src/core/media/file-size'

/** The place of each track in the session description, the same on both sides. */
export const STREAM_IDS: Readonly<Record<StreamType, { audio: string; video: string }>> = {
  [StreamType.Main]: { audio: '0', video: '1' },
  [StreamType.Sharing]: { audio: '2', video: '3' },
}

const STREAM_MEDIA_CODES: Readonly<Record<string, string>> = { 0: 'MA', 1: 'MV', 2: 'SA', 3: 'SV' }

type StatsRecord = RTCStats & Record<string, unknown>
/** The records of one reading, by their type and then by their id. */
export type CallStats = Readonly<Record<string, Readonly<Record<string, StatsRecord>>>>

type LimitReason = 'bandwidth' | 'cpu' | 'other'

export type TrafficEntry = {
  /** Per second. */
  speed: { value: number; key: string }
  /** What has kept the picture small since the last reading. */
  problem: LimitReason | null
  width?: number
  height?: number
  fps?: number
}

/** "MVO": the main stream's video, outbound. */
export type CallTraffic = Readonly<Record<string, TrafficEntry | undefined>>

const DIRECTIONS = [
  { type: 'outbound-rtp', counter: 'bytesSent', letter: 'O' },
  { type: 'inbound-rtp', counter: 'bytesReceived', letter: 'I' },
]
/**
 * Where several durations have grown, the first in this order is named.
 */
const REASONS: readonly LimitReason[] = ['bandwidth', 'cpu', 'other']

export function groupStats(report: RTCStatsReport): CallStats {
  const stats: Record<string, Record<string, StatsRecord>> = {}
  for (const record of report.values() as Iterable<StatsRecord>) (stats[record.type] ??= {})[record.id] = record
  return stats
}

function findProblem(now: StatsRecord, before: StatsRecord): LimitReason | null {
  const [current, previous] = [now, before].map(
    ({ qualityLimitationDurations }) => qualityLimitationDurations as Record<string, number> | undefined,
  )
  // The durations are running totals, so a changed one means that this reason applied since the
  // last reading. Without them in both readings the answer is null.
  return (current && previous && REASONS.find(reason => current[reason] !== previous[reason])) ?? null
}

export function getTraffic(current: CallStats | null, previous: CallStats | null): CallTraffic {
  const traffic: Record<string, TrafficEntry> = {}
  if (!current || !previous) return traffic
  for (const { type, counter, letter } of DIRECTIONS) {
    for (const [id, now] of Object.entries(current[type] ?? {})) {
      const before = previous[type]?.[id]
      const code = STREAM_MEDIA_CODES[String(now.mid)]
      // A record that is new in this reading has nothing to be compared with and shows up from the
      // next one on.
      if (!before || !code) continue
      // Timestamps are in milliseconds: 250000 bytes more after 2000 ms make 125000 per second.
      const seconds = (now.timestamp - before.timestamp) / 1000
      traffic[code + letter] = {
        speed: formatFileSize((Number(now[counter]) - Number(before[counter])) / seconds),
        problem: findProblem(now, before),
        width: now.frameWidth as number | undefined,
        height: now.frameHeight as number | undefined,
        fps: now.framesPerSecond as number | undefined,
      }
    }
  }
  return traffic
}

/** A picture that has ended must not go on in the figures. */
export function withoutVideo(stats: CallStats, isOutbound: boolean, type: StreamType): CallStats {
  const kind = isOutbound ? 'outbound-rtp' : 'inbound-rtp'
  const records = Object.entries(stats[kind] ?? {})
  const ended = records.find(([, { mid }]) => mid === STREAM_IDS[type].video)
  // The given reading stays as it is. Without the record in either reading, getTraffic makes no
  // entry for that video.
  return { ...stats, [kind]: Object.fromEntries(records.filter(entry => entry !== ended)) }
}
