import { AccountType } from 'src/core/accounts/account-types'
import type { TextKey } from 'src/core/language/i18n'
import { ListType } from 'src/core/records/record-enums'
import type { ShortContact } from 'src/storage/records'

export enum ParticipantType {
  Contact = 'Contact',
  Email = 'Email',
}

export type ContactItem = { type: ParticipantType.Contact; id: string; contact: ShortContact; invitee: boolean }
/** `id` is the address as it was entered. */
export type EmailItem = { type: ParticipantType.Email; id: string; email: string }

/** An addressee of the message being written. `order` counts from 1 within its list; a chat's only contact has 0. */
export type Participant = (ContactItem | EmailItem) & { listType: ListType; order: number }

/** Addressees to set up, list by list. */
export type ParticipantsLists = Partial<Record<ListType, readonly (ContactItem | EmailItem)[]>>

/** In the order of every enumeration of lists. */
export const LIST_TYPES: readonly ListType[] = [ListType.To, ListType.Cc, ListType.Bcc]

export const LIST_TYPE_CONFIG: Readonly<Record<ListType, { label: TextKey; icon: 'mailTo' | 'mailCc' | 'mailBcc' }>> = {
  [ListType.To]: { label: 'content.labels.to_list', icon: 'mailTo' },
  [ListType.Cc]: { label: 'content.labels.cc_list', icon: 'mailCc' },
  [ListType.Bcc]: { label: 'content.labels.bcc_list', icon: 'mailBcc' },
}

/** An addressee as lists and tags show it. */
export const getAddressee = (participant: Participant): ShortContact =>
  participant.type === ParticipantType.Contact
    ? participant.contact
    : { id: participant.email, updatedAt: 0, accountType: AccountType.Email, name: participant.email }
