import { DeliverStatus } from 'src/core/records/message-enums'
import type { MessageReceiverRecord } from 'src/storage/records'
import { type DeliverStatusesMap, UNKNOWN_TIME } from './peer-messages'

/** How far the delivery of an own message is, for the user's other devices. */
export const getDeliverStatuses = (receivers: readonly MessageReceiverRecord[]): DeliverStatusesMap =>
  Object.fromEntries(
    receivers.flatMap(({ contactId, email, deliverStatus, deliverTime }) => {
      const id = contactId || email
      if (!id) return []
      if (deliverStatus === DeliverStatus.Unknown) return [[id, UNKNOWN_TIME]]
      return [[id, deliverStatus !== DeliverStatus.Failed && (deliverTime ?? null)]]
    }),
  )
