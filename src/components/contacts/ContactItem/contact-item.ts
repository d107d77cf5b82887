import { AccountType } from 'src/core/accounts/account-types'
import { translateCountry } from 'src/core/places/country-names'
import type { ReceiverStatus, ShortContact } from 'src/storage/records'
import type { IconName } from '../../UI/Icon/Icon'
import type { Translate } from '../../UI/use-translation'

/** What a row shows of its contact. */
export const CONTACT_ITEM_DEFAULTS = {
  showAvatar: true,
  showName: true,
  showDetails: true,
  showDeleted: true,
  showOnline: false,
  /** A pale dot for who can be reached later. */
  showIdle: false,
  showBlocked: false,
  showDeliverStatus: false,
  showDeliverTime: false,
  showDeliverDuration: false,
  /** Beside the duration. */
  showConnectionType: false,
  showUnreadCounter: false,
  /** Leaves out the name and the picture that the user gave the contact. */
  useOriginalName: false,
  /** The list is in multi-selection. */
  showCheckmark: false,
}

export type ContactItemConfig = Partial<typeof CONTACT_ITEM_DEFAULTS>

type Facts = Pick<ShortContact, 'accountType' | 'deleted'> & { statuses?: ReceiverStatus & { blocked?: boolean } }
type StatusBadge = { icon: IconName; look: 'delivered' | 'pending' | 'expired' | 'plain' }

/** The sign at the avatar's lower left; the first that applies. */
export function getStatusBadge(contact: Facts, config: ContactItemConfig): StatusBadge | null {
  const { deliverTime, deliverStatus, blocked } = contact.statuses ?? {}
  if (contact.accountType === AccountType.Email) return null
  if (config.showDeliverStatus) {
    const look = deliverStatus ? 'expired' : deliverTime ? 'delivered' : 'pending'
    return { icon: 'paperPlane', look }
  }
  if (config.showDeleted && contact.deleted) return { icon: 'trashcan', look: 'plain' }
  if (config.showBlocked && blocked) return { icon: 'lockActiveDisabled', look: 'plain' }
  return null
}

/** The line under the name. */
export function getDetails(contact: Omit<ShortContact, 'statuses'>, t: Translate): string {
  if (contact.accountType === AccountType.Guest) return t('content.labels.guest_user')
  if (contact.accountType === AccountType.Unknown) return contact.email || t('content.labels.unknown_user')
  const country = translateCountry(contact.countryName ?? '')
  return [contact.companyName, country, contact.city].filter(Boolean).join(', ')
}
