/*
 * Checks how text frames from other devices are turned into messages. Well-formed messages have to
 * come back unchanged and without unknown fields, broken ones as null, and some values are cut,
 * replaced or left out instead of spoiling the whole. The samples at the top are shared: most
 * tests take one, change a single thing in it, write it as JSON and compare what is read.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { SopClassType } from 'src/core/viewer/dicom-kinds'
import { ThumbKind } from 'src/core/media/file-types'
import { RefusalReason } from 'src/core/records/job-enums'
import { MessageType } from 'src/core/records/message-enums'
import { CallHistoryEventType, ListType } from 'src/core/records/record-enums'
import { type MessageContentPayload, type PeerMessage, PeerMessageType } from './peer-messages'
import { findUnreadExchange, readMessageContent, readPeerMessage } from './read-peer-message'

const comSessionId = randomUUID()
const id = randomUUID()
/**
 * 64 hexadecimal digits, the form that the samples use for a content hash.
 */
const hash = 'a1'.repeat(32)
const [ME, GUEST] = ['1'.repeat(16), '2'.repeat(20)]

/**
 * Also holds edge cases that must pass: an empty file, a receiver with a mail address in place of
 * a contact id, and a call's history.
 */
const payload: MessageContentPayload = {
  child: false,
  message: {
    id,
    type: MessageType.Call,
    senderId: ME,
    createdAt: 1,
    linkedId: id,
    cHistory: { local: [{ type: CallHistoryEventType.Start, time: 5 }] },
  },
  receivers: [
    { listType: ListType.To, contactId: GUEST },
    { listType: ListType.Cc, email: 'a@example.org' },
  ],
  files: [{ id, type: 'image/png', name: 'Scan.png', size: 0, hash, thumb: ThumbKind.Thumb, info: {} }],
}

const SERIES = {
  studyId: '1',
  seriesId: '2',
  seriesLength: 1,
  modality: 'CT',
  sopClassId: '3',
  sopClassType: SopClassType.SR,
}

/**
 * One sample for each type but `Refusal`, which has its own check further down. The broken frames
 * pick samples by position (0, 1, 2, 4 and 6), so a new one belongs at the end.
 */
const MESSAGES: PeerMessage[] = [
  {
    comSessionId,
    type: PeerMessageType.MessageRequest,
    delegation: false,
    child: true,
    readStatus: true,
    deliverStatuses: { [ME]: 5, [GUEST]: null },
    messageId: id,
    senderId: GUEST,
    filesHashes: [hash, `${hash}-thumb`],
  },
  { comSessionId, type: PeerMessageType.MessageResponse, content: true, files: { [hash]: 3 } },
  { comSessionId, type: PeerMessageType.MessageContent, payload },
  { comSessionId, type: PeerMessageType.MessageContentStart },
  { comSessionId, type: PeerMessageType.MessageContentSlice, slice: '{' },
  { comSessionId, type: PeerMessageType.MessageContentEnd },
  { comSessionId, type: PeerMessageType.FileSegmentStart, payload: { fileHash: hash, segment: 0, isLast: true } },
  { comSessionId, type: PeerMessageType.FileSegmentEnd },
  { comSessionId, type: PeerMessageType.Confirm },
  {
    comSessionId,
    type: PeerMessageType.MessageStatus,
    messageId: id,
    senderId: ME,
    readStatus: true,
    deliverStatuses: { [ME]: false },
  },
  {
    comSessionId,
    type: PeerMessageType.ContactBooks,
    contactBooks: { [id]: { id, name: 'Clinic', icon: 77, position: 0, membersIds: [ME, GUEST] } },
  },
  { comSessionId, type: PeerMessageType.ComAccess, contactId: ME },
]

/** The message with each of its values, at any depth, replaced by one that no field takes. */
function* spoil(value: unknown): Generator<unknown> {
  // The value as a whole is replaced first, then each of its parts in turn, with everything around
  // it left intact. A `Confirm` with its two fields gives three variants: the whole, the
  // exchange's id, and the type.
  yield { what: 'no field holds this' }
  if (typeof value !== 'object' || value === null) return
  for (const [name, item] of Object.entries(value)) {
    for (const spoilt of spoil(item)) {
      // `Object.entries` gives an array's indexes as strings, while `with` takes a number and
      // returns a changed copy, so the shared samples stay as they are.
      if (Array.isArray(value)) yield value.with(Number(name), spoilt)
      else yield { ...value, [name]: spoilt }
    }
  }
}

it.each(MESSAGES)(
  '$type arrives as it was sent, without foreign fields, and not at all once a value is spoilt',
  message => {
    // Adds paths that no message has, outside and inside the payload. Where a message has no
    // payload, `JSON.stringify` drops the undefined one.
    const forged = {
      ...message,
      dir: '../..',
      payload: 'payload' in message ? { ...message.payload, dir: '/' } : undefined,
    }
    expect(readPeerMessage(JSON.stringify(forged))).toEqual(message)
    const spoilt = [...spoil(message)]
    // Guards against an empty check: even the smallest message has three variants.
    expect(spoilt.length).toBeGreaterThan(2)
    // An object without known fields is a possible "info", and nowhere else.
    const accepted = spoilt.filter(item => readPeerMessage(JSON.stringify(item)))
    expect(accepted).toHaveLength(message.type === PeerMessageType.MessageContent ? 1 : 0)
  },
)

// Each frame breaks one rule. "constructor" is a name that every plain object inherits, so a
// careless lookup by type would find something. The slice is one unit longer than the 16,384
// allowed, and 1e16 lies beyond the last time that a `Date` can hold, 8.64e15.
it.each([
  '',
  'null',
  '[]',
  '{"type":"Confirm"}',
  `{"type":"constructor","comSessionId":"${comSessionId}"}`,
  `{"type":"Confirm","comSessionId":"'); DROP TABLE Message"}`,
  JSON.stringify({ ...MESSAGES[0], filesHashes: ['../../settings'] }),
  JSON.stringify({ ...MESSAGES[1], files: { __proto__x: 1 } }),
  JSON.stringify({ ...MESSAGES[4], slice: 'x'.repeat(16_385) }),
  JSON.stringify({ ...MESSAGES[6], payload: { fileHash: hash, segment: -1, isLast: true } }),
  JSON.stringify({ ...MESSAGES[0], deliverStatuses: { [ME]: 1e16 } }),
  JSON.stringify({ ...MESSAGES[0], deliverStatuses: { ['@'.repeat(250_000) + ' ']: null } }),
  JSON.stringify({ ...MESSAGES[2], payload: { ...payload, message: { ...payload.message, createdAt: 1e300 } } }),
])('%.80s is no message', frame => {
  expect(readPeerMessage(frame)).toBeNull()
})

it('an address is no longer than a page can show', () => {
  // An address of 1,000,002 characters is cut to 1000, and the message is still read.
  const receivers = [{ listType: ListType.To, email: `a@${'b'.repeat(1e6)}` }]
  expect(readMessageContent(JSON.stringify({ ...payload, receivers }))?.receivers[0].email).toHaveLength(1000)
})

// Such values are replaced and not refused, so that a message from a newer app still arrives with
// its files.
it('a kind of series, picture or refusal that later versions have added counts as the plainest one', () => {
  const study = { ...SERIES, sopClassType: 'Hologram' }
  const files = [{ ...payload.files[0], thumb: 77, dicomMetadata: study }]
  expect(readMessageContent(JSON.stringify({ ...payload, files }))?.files[0]).toMatchObject({
    thumb: ThumbKind.None,
    dicomMetadata: { sopClassType: SopClassType.Default },
  })
  const refusal = { comSessionId, type: PeerMessageType.Refusal, reason: 'Tired' }
  expect(readPeerMessage(JSON.stringify(refusal))).toEqual({ ...refusal, reason: RefusalReason.NotStored })
})

// The exchange's id comes back when a message can't be read but names a valid exchange. A readable
// `Confirm` gives null, and so does a refusal, a type that isn't text, or an id that is malformed.
it.each<[object, string | null]>([
  [{ type: 'Ballot' }, comSessionId],
  [{ type: 'MessageRequest', filesHashes: 'all' }, comSessionId],
  [{ type: 'Confirm' }, null],
  [{ type: 'Refusal', reason: {} }, null],
  [{ type: 7 }, null],
  [{ type: 'Ballot', comSessionId: '?' }, null],
])('%j asks for an answer: %s', (message, exchange) => {
  // The row is spread last, so that its own `comSessionId` replaces the valid one.
  expect(findUnreadExchange(JSON.stringify({ comSessionId, ...message }))).toBe(exchange)
})

it('a date that no calendar has is left out of what a file tells of itself', () => {
  // -1e12 is a day in 1938 and stays; 1e16 is more than a `Date` can hold, and those two fields go
  // while the rest of the file's data is kept.
  const dates = { patientBirthDate: -1e12, studyDate: 1e16, studyClock: 1e16 }
  const files = [{ ...payload.files[0], dicomMetadata: { ...SERIES, ...dates } }]
  const read = readMessageContent(JSON.stringify({ ...payload, files }))
  expect(read?.files[0].dicomMetadata).toEqual({ ...SERIES, patientBirthDate: -1e12 })
})

it('an examination took place on the day that its own clock showed', () => {
  // `seriesClock` carries the wall clock's reading as if it were UTC. West of Greenwich that
  // instant still falls on 4 January, so the day is taken from its UTC parts and becomes local
  // midnight of 5 January, in place of the 1 given as `seriesDate`.
  const study = { ...SERIES, seriesDate: 1, seriesClock: Date.UTC(2024, 0, 5) }
  const files = [{ ...payload.files[0], dicomMetadata: study }]
  const read = readMessageContent(JSON.stringify({ ...payload, files }))
  expect(read?.files[0].dicomMetadata?.seriesDate).toBe(new Date(2024, 0, 5).getTime())
})

it('content that came in slices is read like one that came whole', () => {
  expect(readMessageContent(JSON.stringify(payload))).toEqual(payload)
  // One unreadable file makes the whole content unreadable: it isn't stored with a file left out.
  expect(readMessageContent(JSON.stringify({ ...payload, files: [{}] }))).toBeNull()
  // Without its opening brace the text is no JSON, which has to give null and not an exception.
  expect(readMessageContent(JSON.stringify(payload).slice(1))).toBeNull()
})
