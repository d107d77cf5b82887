import { StreamQuality, StreamType } from 'src/core/call-enums'

export enum CallChannelMessageType {
  Streams = 'Streams',
  StreamsSizes = 'StreamsSizes',
  Hold = 'Hold',
  ProposeParticipants = 'ProposeParticipants',
}

export type Size = { width: number; height: number }

/** What somebody sends now. */
export type StreamsAnnouncement = {
  type: StreamType
  audio: boolean
  video: { exist: boolean; active: boolean; size: Size | null }
}[]

/** What somebody wants to get of a stream: the tile that shows it, in device pixels, and how good it has to be. */
export type StreamSizes = {
  width: number | null
  height: number | null
  visible: boolean
  quality: StreamQuality
  /** The picture fills its tile and is cut. */
  cover: boolean
}
export type StreamRequirements = { type: StreamType; sizes: StreamSizes }

export type CallChannelMessage =
  | { type: CallChannelMessageType.Streams; payload: StreamsAnnouncement }
  | { type: CallChannelMessageType.StreamsSizes; payload: StreamRequirements }
  | { type: CallChannelMessageType.Hold }
  | { type: CallChannelMessageType.ProposeParticipants; payload: string[] }

const MAX_PROPOSED = 100
/** No screen is larger; a scale that is made of it stays a number. */
const MAX_PIXELS = 100_000

type Fields = Record<string, unknown>

const isFields = (value: unknown): value is Fields => typeof value === 'object' && value !== null
const isOneOf = <T extends string>(values: Record<string, T>, value: unknown): value is T =>
  Object.values<unknown>(values).includes(value)
const isLength = (value: unknown) => typeof value === 'number' && value >= 0 && value <= MAX_PIXELS
const isSize = (value: unknown) => isFields(value) && isLength(value.width) && isLength(value.height)
const isUserId = (value: unknown) => typeof value === 'string' && /^(\d{16}|\d{20})$/.test(value)
const areFlags = (...values: unknown[]) => values.every(value => typeof value === 'boolean')

const isAnnouncement = (value: unknown) =>
  isFields(value) &&
  isOneOf(StreamType, value.type) &&
  isFields(value.video) &&
  areFlags(value.audio, value.video.exist, value.video.active) &&
  (value.video.size === null || isSize(value.video.size))

function isRequirement(value: unknown) {
  if (!isFields(value) || !isOneOf(StreamType, value.type) || !isFields(value.sizes)) return false
  const { width, height, visible, quality, cover } = value.sizes
  const areLengths = [width, height].every(length => length === null || isLength(length))
  return areLengths && areFlags(visible, cover) && isOneOf(StreamQuality, quality)
}

const isListOf = (isItem: (value: unknown) => boolean, max: number) => (value: unknown) =>
  Array.isArray(value) && value.length <= max && value.every(isItem)

const CHECKS: Readonly<Record<CallChannelMessageType, (payload: unknown) => boolean>> = {
  [CallChannelMessageType.Streams]: isListOf(isAnnouncement, 10),
  [CallChannelMessageType.StreamsSizes]: isRequirement,
  [CallChannelMessageType.Hold]: () => true,
  [CallChannelMessageType.ProposeParticipants]: isListOf(isUserId, MAX_PROPOSED),
}

/** Comes from another device: null for anything that no message of this system looks like. */
export function readChannelMessage(text: unknown): CallChannelMessage | null {
  try {
    const message: unknown = JSON.parse(String(text))
    const isKnown = isFields(message) && isOneOf(CallChannelMessageType, message.type)
    return isKnown && CHECKS[message.type as CallChannelMessageType](message.payload)
      ? (message as CallChannelMessage)
      : null
  } catch {
    return null
  }
}
