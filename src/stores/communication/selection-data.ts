/*
 * Brings addressees into one shape, whether they come from the participants chosen on screen or
 * from the receiver records of a stored message. Either way, contacts and mail addresses are split
 * into one list per list type, and describeLists derives the flags and counts from those lists, so
 * they can't disagree. The comparison at the end relies on the fixed order of these lists.
 */
import type { ListType } from 'src/core/records/record-enums'
import type { MessageReceiverRecord } from 'src/storage/records'
import { LIST_TYPES, type Participant, ParticipantType } from '../selection/participants'

type Lists = ReadonlyMap<ListType, readonly string[]>

/** The addressees of a message as they stood when it was sent. */
export type SelectionData = {
  contactsIdsLists: Lists
  emailsLists: Lists
  hasContacts: boolean
  hasEmails: boolean
  contactsCount: number
  emailsCount: number
}

/**
 * Each list type has an entry, if only an empty one, so two results line up by position.
 */
const makeLists = (read: (listType: ListType) => readonly string[]): Lists =>
  new Map(LIST_TYPES.map(listType => [listType, read(listType)]))

export function describeLists(contactsIdsLists: Lists, emailsLists: Lists): SelectionData {
  // Duplicates count: one address in both To and Cc gives 2.
  const [contactsCount, emailsCount] = [contactsIdsLists, emailsLists].map(lists => [...lists.values()].flat().length)
  const hasContacts = contactsCount > 0
  const hasEmails = emailsCount > 0
  return { contactsIdsLists, emailsLists, hasContacts, hasEmails, contactsCount, emailsCount }
}

export function getSelectionData(participants: Iterable<Participant>): SelectionData {
  const all = [...participants]
  const pick = (type: ParticipantType) =>
    makeLists(listType =>
      all
        .filter(participant => participant.type === type && participant.listType === listType)
        .map(participant =>
          participant.type === ParticipantType.Contact ? participant.contact.id : participant.email,
        ),
    )
  return describeLists(pick(ParticipantType.Contact), pick(ParticipantType.Email))
}

/** Of a stored message. */
export function getReceiversData(receivers: readonly MessageReceiverRecord[]): SelectionData {
  // The empty array lets flatMap drop receivers of another list and those without this key.
  const pick = (key: 'contactId' | 'email') =>
    makeLists(listType => receivers.flatMap(receiver => (receiver.listType === listType && receiver[key]) || []))
  return describeLists(pick('contactId'), pick('email'))
}

export function withoutContacts({ contactsIdsLists, emailsLists }: SelectionData, ids: readonly string[]) {
  const remaining = makeLists(listType => (contactsIdsLists.get(listType) ?? []).filter(id => !ids.includes(id)))
  return describeLists(remaining, emailsLists)
}

export const hasSameAddressees = (a: SelectionData, b: SelectionData): boolean => {
  const list = ({ contactsIdsLists, emailsLists }: SelectionData) => [
    ...contactsIdsLists.values(),
    ...emailsLists.values(),
  ]
  // Order matters: the same ids in another order, or moved from To to Cc, are other addressees.
  return JSON.stringify(list(a)) === JSON.stringify(list(b))
}
