import type { ListType } from 'src/core/record-enums'
import type { CallHistory, MessageReceiverRecord, ShortContact } from 'src/storage/records'
import { LOCAL_PARTICIPANT } from '../communication/call-message'
import { type Participant, ParticipantType } from '../selection/participants'

export type ReceiversLists = Partial<Record<ListType, readonly Participant[]>>
export type CallParticipants = ReadonlyMap<string, { contact: ShortContact; history: CallHistory[string] }>

type GetContact = (id: string) => Promise<ShortContact>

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
