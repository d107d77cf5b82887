/*
 * Checks what app instances send over the socket before anything acts on it. Handshake covers the
 * data given when connecting, and INCOMING maps each message type to the schema of its payload.
 * The receiving side looks the type up there, parses the payload and goes on with the parsed
 * result only, in which defaults are filled in. The small schemas at the top are shared between
 * entries, so ids and size limits stay alike across messages. The types at the end are derived
 * from the table.
 */
import { z } from 'zod'
import type { Orders } from 'src/api/signals'
import { CallSocketMessage, CommonSocketMessage, ConnectionSocketMessage } from 'src/api/socket-messages'
import { USER_ID } from 'src/core/validation/more-readers'

const userId = z.string().regex(USER_ID)
const deviceId = z.string().min(1).max(100)
const callId = z.uuid()
const streamId = z.string().max(100)
/**
 * The limit counts characters, while MAX_MESSAGE_BYTES of the socket counts bytes: 200,000 ASCII
 * characters leave about 62,000 of its 262,144 bytes for JSON escapes and the other fields.
 */
const description = z.object({ type: z.enum(['offer', 'answer']), sdp: z.string().max(200_000) })
/**
 * Null and a missing field both pass for the last three, as browsers may serialise them as null.
 * The candidate string may be empty.
 */
const candidate = z.object({
  candidate: z.string().max(2000),
  sdpMid: z.string().max(100).nullish(),
  sdpMLineIndex: z.int().min(0).nullish(),
  usernameFragment: z.string().max(300).nullish(),
})

/** Every payload names the session that speaks. */
const from = <S extends z.ZodRawShape>(fields: S) => z.object({ channel: userId, ...fields })

/** Who connects. The instance id is known to that app instance alone. */
export const Handshake = z.object({ instanceId: z.uuid(), deviceId, platform: z.string().max(20).optional() })

/**
 * Required makes optional fields of an order compulsory as keys here, so a schema that forgets one
 * fails to compile; Fields[Name] still lets its value be undefined.
 */
type Schema<Fields> = z.ZodObject<{ [Name in keyof Required<Fields>]: z.ZodType<Fields[Name]> }>

/** All that an app may send, with each of its fields; others are left out of what is passed on. */
export const INCOMING = {
  [CommonSocketMessage.LogoutOut]: from({}),
  [CommonSocketMessage.GetBlocksOut]: from({}),
  [CommonSocketMessage.UpdateBlockOut]: from({ userId, status: z.boolean() }),
  [CommonSocketMessage.SubscribeUserStatusOut]: from({ userId }),
  [CommonSocketMessage.UnsubscribeUserStatusOut]: from({ userId }),
  [CommonSocketMessage.SubscribeComStatusOut]: from({ userId }),
  [CommonSocketMessage.UnsubscribeComStatusOut]: from({ userId }),
  [CommonSocketMessage.SubscribeActiveDeviceStatusOut]: from({ userId }),
  [CommonSocketMessage.UnsubscribeActiveDeviceStatusOut]: from({ userId }),
  [CommonSocketMessage.GetTurnCredentialsOut]: from({}),
  [CommonSocketMessage.RequestComOut]: from({ userId, answer: z.literal(true) }),

  [ConnectionSocketMessage.DescOut]: from({ userId, deviceId, description }),
  [ConnectionSocketMessage.IceOut]: from({ userId, deviceId, candidate }),

  [CallSocketMessage.RequestOut]: from({ callId, participants: z.array(userId).min(1).max(100) }),
  [CallSocketMessage.AcceptOut]: from({ callId, hold: z.boolean().default(false) }),
  [CallSocketMessage.DeclineOut]: from({ callId, notAvailable: z.boolean().default(false) }),
  [CallSocketMessage.DescriptionOut]: from({ callId, participantId: userId, description }),
  [CallSocketMessage.IceOut]: from({ callId, participantId: userId, candidate }),
  [CallSocketMessage.InviteParticipantOut]: from({ callId, newParticipant: userId }),
  [CallSocketMessage.RemoveParticipantOut]: from({ callId, participantId: userId }),
  [CallSocketMessage.RequestRemoveTrackOut]: from({
    callId,
    participantId: userId,
    streamId,
    trackType: z.literal('audio'),
  }),
  [CallSocketMessage.RequestRemoveStreamOut]: from({ callId, participantId: userId, streamId }),
  [CallSocketMessage.EndOut]: from({ callId }),
  [CallSocketMessage.HoldOut]: from({ callId }),
  [CallSocketMessage.ResumeOut]: from({ callId }),
  [CallSocketMessage.SwitchOwnerOut]: from({ callId, newOwner: userId }),
  [CallSocketMessage.RequestMergeOut]: from({ callId, targetCallId: callId }),
  [CallSocketMessage.DeclineMergeOut]: from({ callId, targetCallId: callId }),
  [CallSocketMessage.ConfirmMergeOut]: from({ callId, targetCallId: callId }),
} satisfies { [T in keyof Orders]: Schema<Orders[T]> }

export type IncomingType = keyof typeof INCOMING
/**
 * The type after parsing: `hold` of AcceptOut is a plain boolean here, because its default has
 * been applied.
 */
export type Incoming<T extends IncomingType> = z.infer<(typeof INCOMING)[T]>
