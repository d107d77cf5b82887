import { DeliverStatus } from 'src/core/message-enums'
import type { MessageReceiverRecord } from 'src/storage/records'
import type { DeliverStatusesMap } from './peer-messages'

/** Nothing more is tried. */
const isGivenUp = (status?: DeliverStatus | null) => status === DeliverStatus.Failed || status === DeliverStatus.Unknown

/** How far the delivery of an own message is, for the user's other devices. */
export const getDeliverStatuses = (receivers: readonly MessageReceiverRecord[]): DeliverStatusesMap =>
  Object.fromEntries(
    receivers.flatMap(({ contactId, email, deliverStatus, deliverTime }) => {
      const id = contactId || email
      return id ? [[id, !isGivenUp(deliverStatus) && (deliverTime ?? null)]] : []
    }),
  )
