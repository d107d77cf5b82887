import { AccountType } from 'src/core/accounts/account-types'
import type { ListType } from 'src/core/records/record-enums'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import type { CallHistory, MessageReceiverRecord, ShortContact } from 'src/storage/records'
import { LOCAL_PARTICIPANT } from '../communication/call-message'
import { LIST_TYPES, type Participant, ParticipantType } from '../selection/participants'

export type ReceiversLists = Partial<Record<ListType, readonly Participant[]>>
export type CallParticipants = ReadonlyMap<string, { contact: ShortContact; history: CallHistory[string] }>

type GetContact = (id: string) => Promise<ShortContact>

/** A message names so many of its receivers by itself; of more, one less and how many others there are. */
export const RECEIVERS_SHOWN_MAX = 3
const SIDE_BY_SIDE = 5

export const getStranger = (id: string): ShortContact => ({ id, updatedAt: 0, accountType: AccountType.Unknown })

const isStranger = (participant: Participant) =>
  participant.type === ParticipantType.Contact &&
  participant.contact.accountType === AccountType.Unknown &&
  !participant.contact.deleted

/**
 * What the back end knows of those whom this device doesn't: of the first `count`, or of all. Who was merely addressed
 * together with the user is asked for when they are shown.
 */
export async function askForStrangers(
  lists: ReceiversLists,
  getContact: GetContact,
  count = Number.POSITIVE_INFINITY,
): Promise<ReadonlyMap<string, ShortContact>> {
  const first = LIST_TYPES.flatMap(listType => lists[listType] ?? []).slice(0, count)
  const asked = workSideBySide(first.filter(isStranger), SIDE_BY_SIDE, ({ id }) => getContact(id))
  return new Map((await Promise.all(asked)).map(contact => [contact.id, contact]))
}

export function nameStrangers(lists: ReceiversLists, known: ReadonlyMap<string, ShortContact>): ReceiversLists {
  const name = (participant: Participant): Participant => {
    const contact = isStranger(participant) && known.get(participant.id)
    return contact ? ({ ...participant, contact } as Participant) : participant
  }
  return Object.fromEntries(Object.entries(lists).map(([listType, list]) => [listType, list.map(name)]))
}

/** The receivers of a stored message, list by list; addresses come first. */
export async function loadReceivers(
  records: readonly MessageReceiverRecord[],
  getContact: GetContact,
): Promise<ReceiversLists> {
  const emails = records.flatMap(({ contactId, email, listType }) =>
    !contactId && email ? [{ type: ParticipantType.Email as const, id: email, email, listType }] : [],
  )
  const contacts = records.flatMap(({ contactId, listType }) =>
    contactId ? [{ type: ParticipantType.Contact as const, id: contactId, listType, invitee: false }] : [],
  )
  const found = await Promise.all(contacts.map(async entry => ({ ...entry, contact: await getContact(entry.id) })))
  const lists: Partial<Record<ListType, Participant[]>> = {}
  for (const entry of [...emails, ...found]) {
    const list = (lists[entry.listType] ??= [])
    list.push({ ...entry, order: list.length + 1 })
  }
  return lists
}

/** Who was in a call, and when. */
export async function loadParticipants(
  history: CallHistory,
  ownId: string,
  getContact: GetContact,
): Promise<CallParticipants> {
  const entries = Object.entries(history).map(async ([key, events]) => {
    const id = key === LOCAL_PARTICIPANT ? ownId : key
    return [id, { contact: await getContact(id), history: events }] as const
  })
  return new Map(await Promise.all(entries))
}
