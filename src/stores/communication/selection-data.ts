import type { ListType } from 'src/core/record-enums'

/** The addressees of a message as they stood when it was sent. */
export type SelectionData = {
  contactsIdsLists: ReadonlyMap<ListType, readonly string[]>
  emailsLists: ReadonlyMap<ListType, readonly string[]>
  hasContacts: boolean
  hasEmails: boolean
  contactsCount: number
  emailsCount: number
}
