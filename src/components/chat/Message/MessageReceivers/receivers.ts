/*
 * Finds the people a message went to and shortens the list for display. The type of the message
 * decides the source: the user alone, the participants of a call, or the addressed lists.
 */
import { MessageType } from 'src/core/records/message-enums'
import type { ShortContact } from 'src/storage/records'
import { RECEIVERS_SHOWN_MAX } from 'src/stores/chat/message-people'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import { LIST_TYPES, ParticipantType } from 'src/stores/selection/participants'

/** A contact, or an e-mail address. */
export type Receiver = ShortContact | string

type Facts = Pick<MessageViewModel, 'data' | 'cIsSelf'> & {
  details: Pick<NonNullable<MessageViewModel['oDetails']>, 'participants' | 'receiversLists'>
  user: ShortContact | null
  userId: string
}

export function listReceivers({ data, cIsSelf, details, user, userId }: Facts): Receiver[] {
  if (data.type === MessageType.ComAccess || cIsSelf) return user ? [user] : []
  if (data.type === MessageType.Call) {
    // A call without a senderId is the user's own, so the user is left out; otherwise the caller
    // is.
    const others = [...details.participants].filter(([id]) => id !== (data.senderId ?? userId))
    return others.map(([, { contact }]) => contact)
  }
  // LIST_TYPES sets the order of the result; a list that is absent adds nobody.
  const participants = LIST_TYPES.flatMap(listType => details.receiversLists[listType] ?? [])
  return participants.map(participant =>
    participant.type === ParticipantType.Email ? participant.email : participant.contact,
  )
}

/** Three find room; of more the first two are shown, and how many others there are. */
export function cutReceivers<T>(receivers: readonly T[]): { shown: readonly T[]; more: number } {
  if (receivers.length <= RECEIVERS_SHOWN_MAX) return { shown: receivers, more: 0 }
  // The last place goes to the number. With room for three, four receivers give two shown and 2
  // more, so the number is never 1.
  const shown = receivers.slice(0, RECEIVERS_SHOWN_MAX - 1)
  return { shown, more: receivers.length - shown.length }
}
