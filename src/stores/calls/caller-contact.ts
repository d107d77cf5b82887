import { AccountType } from 'src/core/accounts/account-types'
import { isGuestId } from 'src/core/accounts/user-id'
import type { ShortContact } from 'src/storage/records'
import type { SessionStore } from '../session/session-store'

/** Somebody of whom no more than the id is known yet. */
export const createNameless = (id: string): ShortContact => ({
  id,
  updatedAt: 0,
  accountType: isGuestId(id) ? AccountType.Guest : AccountType.Unknown,
})

/** A full disk takes nobody new: a question about them is asked all the same. */
export const getCallerContact = ({ contactsStore }: SessionStore, id: string): Promise<ShortContact> =>
  contactsStore.getShortContact(id).catch(() => createNameless(id))
