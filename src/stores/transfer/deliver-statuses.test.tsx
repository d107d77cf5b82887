/*
 * Takes the delivery state of a message's receivers through a JSON round trip and checks that
 * combining it with the bare message content gives back the same receiver records.
 */
import { randomUUID } from 'node:crypto'
import { expect, it } from 'vitest'
import { DeliverStatus, MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import { readReceivedContent } from '../communication/received-content'
import { getDeliverStatuses } from './deliver-statuses'
import { type PeerMessage, PeerMessageType } from './peer-messages'
import { readPeerMessage } from './read-peer-message'

it('the user’s other devices learn how far a message is, with those who get it by mail', () => {
  const [messageId, ownId, ben, clara] = [randomUUID(), '1'.repeat(16), '2'.repeat(16), '3'.repeat(16)]
  const listType = ListType.To
  // One receiver for each outcome: the map holds 5 for the first, false for the failed one, 6 for
  // ben and null for clara, who has neither status nor time.
  const receivers = [
    { messageId, listType, email: 'sent@example.org', deliverTime: 5 },
    { messageId, listType, email: 'refused@example.org', deliverStatus: DeliverStatus.Failed },
    { messageId, listType, contactId: ben, deliverTime: 6 },
    { messageId, listType, contactId: clara },
  ]
  const sent: PeerMessage = {
    comSessionId: randomUUID(),
    type: PeerMessageType.MessageStatus,
    messageId,
    readStatus: true,
    deliverStatuses: getDeliverStatuses(receivers),
  }
  // Null and false survive JSON, whereas an undefined entry would be dropped.
  const received = readPeerMessage(JSON.stringify(sent)) as typeof sent
  // These receivers carry no status or time, so both can only come from deliverStatuses in the
  // context.
  const payload = {
    child: false,
    message: { id: messageId, type: MessageType.Editor, senderId: ownId, createdAt: 1 },
    receivers: receivers.map(({ contactId, email }) => ({ listType, contactId, email })),
    files: [],
  }
  const { deliverStatuses } = received
  const fromDevice = { deviceId: 'other', internal: true as const, delegation: false }
  const context = { ownId, now: 9, readStatus: true, deliverStatuses, filesDirectories: new Map(), fromDevice }
  // toEqual ignores undefined properties, so absent fields need no exact match.
  expect(readReceivedContent(payload, context).receivers).toEqual(receivers)
})
