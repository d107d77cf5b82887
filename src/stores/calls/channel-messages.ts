import { StreamQuality, StreamType } from 'src/core/records/call-enums'
import { anyRecord, flag, number, oneOf, orNull, passing, type Read } from 'src/core/validation/readers'
import { list, nullable, record, userId } from 'src/core/validation/more-readers'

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

const MAX_STREAMS = 10
const MAX_PROPOSED = 100
/** No screen is larger; a scale that is made of it stays a number. */
const MAX_PIXELS = 100_000

const length = passing<number>(value => number(value) >= 0 && number(value) <= MAX_PIXELS)

const PAYLOADS: Readonly<Record<CallChannelMessageType, Read<unknown>>> = {
  [CallChannelMessageType.Streams]: list(
    record<StreamsAnnouncement[number]>({
      type: oneOf<StreamType>(StreamType),
      audio: flag,
      video: record({ exist: flag, active: flag, size: nullable(record<Size>({ width: length, height: length })) }),
    }),
    MAX_STREAMS,
  ),
  [CallChannelMessageType.StreamsSizes]: record<StreamRequirements>({
    type: oneOf<StreamType>(StreamType),
    sizes: record<StreamSizes>({
      width: nullable(length),
      height: nullable(length),
      visible: flag,
      quality: oneOf<StreamQuality>(StreamQuality),
      cover: flag,
    }),
  }),
  [CallChannelMessageType.Hold]: () => undefined,
  [CallChannelMessageType.ProposeParticipants]: list(userId, MAX_PROPOSED),
}

/** Comes from another device: null for anything that no message of this system looks like. */
export const readChannelMessage = (frame: unknown): CallChannelMessage | null =>
  orNull(() => {
    const message = anyRecord(JSON.parse(String(frame)))
    const type = oneOf<CallChannelMessageType>(CallChannelMessageType)(message.type)
    const payload = PAYLOADS[type](message.payload)
    return (payload === undefined ? { type } : { type, payload }) as CallChannelMessage
  })
