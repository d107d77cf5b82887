import { MessageType } from 'src/core/message-enums'
import { ListType } from 'src/core/record-enums'
import type { ShortContact } from 'src/storage/records'
import {
  type ContactItem,
  type EmailItem,
  LIST_TYPES,
  ParticipantType,
  type ParticipantsLists,
} from '../selection/participants'
import type { MessageDetails } from './message-view-model'

type Item = ContactItem | EmailItem

const asItem = (contact: ShortContact): ContactItem => ({
  type: ParticipantType.Contact,
  id: contact.id,
  contact,
  invitee: false,
})

type People = Pick<MessageDetails, 'sender' | 'receiversLists' | 'participants'>

const addSenderFirst = ({ sender }: People, ownId: string): Item[] =>
  sender && sender.id !== ownId ? [asItem(sender)] : []

function getOthers({ receiversLists }: People, ownId: string): Record<ListType, Item[]> {
  const others = (listType: ListType): Item[] => [...(receiversLists[listType] ?? [])].filter(({ id }) => id !== ownId)
  return Object.fromEntries(LIST_TYPES.map(listType => [listType, others(listType)])) as Record<ListType, Item[]>
}

/** Everybody but the user whom a message or a call brought together. */
export function getEverybody(type: MessageType, people: People, ownId: string): ParticipantsLists {
  const sender = addSenderFirst(people, ownId)
  if (type !== MessageType.Call) return getAnswerLists(people, ownId)
  const callers = [...people.participants.values()].map(({ contact }) => asItem(contact))
  return { [ListType.To]: [...sender, ...callers.filter(({ id }) => id !== ownId && id !== sender[0]?.id)] }
}

/** The sender first, then everybody else in the list that they stood in. */
export function getAnswerLists(people: People, ownId: string): ParticipantsLists {
  const others = getOthers(people, ownId)
  return { ...others, [ListType.To]: [...addSenderFirst(people, ownId), ...others[ListType.To]] }
}
