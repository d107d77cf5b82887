/*
 * Works out the lists of people for an answer or for choosing everybody of a message again.
 * Messages keep the lists their receivers stood in; calls put all their participants under To. In
 * both, the sender leads and the user is left out.
 */
import { MessageType } from 'src/core/records/message-enums'
import { ListType } from 'src/core/records/record-enums'
import type { ShortContact } from 'src/storage/records'
import { type ContactItem, type EmailItem, type ParticipantsLists, ParticipantType } from '../selection/participants'
import type { MessageDetails } from './message-view-model'

type Item = ContactItem | EmailItem

const asItem = (contact: ShortContact): ContactItem => ({
  type: ParticipantType.Contact,
  id: contact.id,
  contact,
  invitee: false,
})

type People = Pick<MessageDetails, 'sender' | 'receiversLists' | 'participants'>

/**
 * Empty when the sender is unknown or is the user, so the callers can spread it without a check.
 */
const listSender = ({ sender }: People, ownId: string): Item[] =>
  sender && sender.id !== ownId ? [asItem(sender)] : []

/** Everybody but the user whom a message or a call brought together. */
export function getEverybody(type: MessageType, people: People, ownId: string): ParticipantsLists {
  if (type !== MessageType.Call) return getAnswerLists(people, ownId)
  const sender = listSender(people, ownId)
  // The sender is usually among the participants too and is therefore filtered out by id below;
  // sender[0] is undefined when there is none, and then only the user drops out.
  const callers = [...people.participants.values()].map(({ contact }) => asItem(contact))
  return { [ListType.To]: [...sender, ...callers.filter(({ id }) => id !== ownId && id !== sender[0]?.id)] }
}

/** The sender first, then everybody else in the list that they stood in. */
export function getAnswerLists(people: People, ownId: string): ParticipantsLists {
  // A list that is missing counts as empty.
  const listOthers = (listType: ListType): readonly Item[] =>
    (people.receiversLists[listType] ?? []).filter(({ id }) => id !== ownId)
  return {
    [ListType.To]: [...listSender(people, ownId), ...listOthers(ListType.To)],
    [ListType.Cc]: listOthers(ListType.Cc),
    [ListType.Bcc]: listOthers(ListType.Bcc),
  }
}
