/*
 * Rewrites what an app sends so that a test can run a dishonest peer. Every entry of the table
 * maps message types to functions that return an altered copy, a quite different message, or null
 * for silence. `tellLie` parses a text frame, picks the function by the message's `type` and
 * serialises its result. Nothing is remembered between calls: the ids and the hash of the third
 * party come in as `victim` with the call.
 */
import { RefusalReason } from 'src/core/records/job-enums'
import { ListType } from 'src/core/records/record-enums'
import { type PeerMessage, type PeerMessageOf, PeerMessageType } from './peer-messages'

/** Of somebody else: what a changed app claims to have to do with. */
export type Victim = { userId: string; messageId: string; hash: string }

/** Stands in each text that its author has not written. */
export const FORGED = 'forged'

/**
 * Ties a function's parameter to the message type of its key, so an entry can read its own payload
 * without a cast.
 */
type Changes = {
  [T in PeerMessageType]?: (message: PeerMessageOf<T>, victim: Victim) => PeerMessage | null
}
/** What a changed app makes of what the app would say; null: it keeps silent. */
export type Lie = { name: string; changes: Changes }

const { MessageRequest, MessageResponse, MessageContent, MessageStatus, FileSegmentStart, Confirm } = PeerMessageType

type Content = PeerMessageOf<PeerMessageType.MessageContent>
/**
 * Replaces whole payload fields. Whoever changes one property of `message` has to spread the old
 * `message` into the new one, or the rest of it is lost.
 */
const changeContent = (message: Content, changes: Partial<Content['payload']>): Content => ({
  ...message,
  payload: { ...message.payload, ...changes },
})

export const LIES: readonly Lie[] = [
  {
    name: 'names somebody else as the author',
    changes: {
      // The request names the sender at the top, the content inside `payload.message`. Both
      // change, so that the two tell the same story.
      [MessageRequest]: (message, { userId }) => ({ ...message, senderId: userId }),
      [MessageContent]: (message, { userId }) =>
        changeContent(message, { message: { ...message.payload.message, senderId: userId } }),
    },
  },
  {
    name: "takes the id of somebody else's message",
    changes: {
      [MessageRequest]: (message, { messageId }) => ({ ...message, messageId }),
      [MessageContent]: (message, { messageId }) =>
        changeContent(message, { message: { ...message.payload.message, id: messageId } }),
    },
  },
  {
    name: 'quotes what nobody has written',
    changes: {
      // Touches quotations alone. The added paragraph holds FORGED, by which `findForged` in
      // test-outcome.ts recognises it.
      [MessageContent]: message => {
        const { child, message: content } = message.payload
        return child
          ? changeContent(message, { message: { ...content, eHtml: `${content.eHtml}<p>${FORGED}</p>` } })
          : message
      },
    },
  },
  {
    name: "quotes somebody else's message",
    changes: {
      [MessageContent]: (message, { messageId, userId }) =>
        changeContent(message, {
          message: { ...message.payload.message, linkedId: messageId },
          linked: { senderId: userId, digest: FORGED },
        }),
    },
  },
  {
    name: 'names other receivers',
    changes: {
      // The true receivers stay in front; one invented entry goes by contact id, the other by mail
      // address.
      [MessageContent]: (message, { userId }) =>
        changeContent(message, {
          receivers: [
            ...message.payload.receivers,
            { listType: ListType.Bcc, contactId: userId },
            { listType: ListType.To, email: 'stranger@example.org' },
          ],
        }),
    },
  },
  {
    name: 'names other sizes',
    changes: {
      // A file of 1000 bytes is announced with 1001, while its bytes leave unchanged, as binary
      // frames pass through `tellLie`.
      [MessageContent]: message =>
        changeContent(message, { files: message.payload.files.map(file => ({ ...file, size: file.size + 1 })) }),
    },
  },
  {
    name: "gives its files the names of somebody else's",
    changes: {
      // Three messages name a file by its hash, so all three change. A request with three files
      // then lists the same hash three times.
      [MessageRequest]: (message, { hash }) => ({ ...message, filesHashes: message.filesHashes.map(() => hash) }),
      [MessageContent]: (message, { hash }) =>
        changeContent(message, { files: message.payload.files.map(file => ({ ...file, hash })) }),
      [FileSegmentStart]: (message, { hash }) => ({ ...message, payload: { ...message.payload, fileHash: hash } }),
    },
  },
  {
    name: 'says what has become of messages that are not its own',
    changes: {
      // Built anew instead of spread: of the request just the session id remains, so no field of
      // the old type travels along.
      [MessageRequest]: ({ comSessionId }, { messageId, userId }) => ({
        ...{ comSessionId, type: MessageStatus, messageId, senderId: userId, readStatus: true },
        deliverStatuses: { [userId]: 1 },
      }),
      [MessageContent]: (message, { messageId }) => ({
        ...{ comSessionId: message.comSessionId, type: MessageRequest, messageId, filesHashes: [], child: false },
        ...{ delegation: true, readStatus: true, deliverStatuses: {} },
      }),
    },
  },
  { name: 'never answers', changes: { [MessageResponse]: () => null, [Confirm]: () => null } },
  {
    name: 'takes nothing',
    changes: {
      [Confirm]: ({ comSessionId }) => ({
        comSessionId,
        type: PeerMessageType.Refusal,
        reason: RefusalReason.NotStored,
      }),
    },
  },
  {
    name: 'never has enough',
    changes: {
      [MessageResponse]: (message, { hash }) => ({
        ...message,
        content: false,
        files: { ...message.files, [hash]: 0 },
      }),
    },
  },
]

/** What leaves in place of this frame. */
export function tellLie({ changes }: Lie, data: string | ArrayBuffer, victim: Victim): string | ArrayBuffer | null {
  // Parts of files travel as binary and hold no JSON to parse.
  if (typeof data !== 'string') return data
  const message = JSON.parse(data) as PeerMessage
  // The compiler cannot see that the function found under `message.type` takes just this message,
  // hence the cast. A type without an entry gives undefined, and its message goes out with the
  // same content.
  const change = changes[message.type] as ((message: PeerMessage, victim: Victim) => PeerMessage | null) | undefined
  const changed = change ? change(message, victim) : message
  // Null must stay null here: stringified it would become the text "null" and be sent as a frame.
  return changed && JSON.stringify(changed)
}
