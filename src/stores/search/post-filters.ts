import { AccountType } from 'src/core/accounts/account-types'
import type { TextKey } from 'src/core/language/i18n'
import type { ShortContact } from 'src/storage/records'

/** While one is active, its kind of contacts is left out. */
export enum PostFilter {
  Accounts = 'Accounts',
  Guests = 'Guests',
  UnreadMessages = 'UnreadMessages',
  All = 'All',
  CommunicationBlocked = 'CommunicationBlocked',
  CommunicationRequest = 'CommunicationRequest',
}

export enum PostFilterGroup {
  AccountType = 'AccountType',
  Statuses = 'Statuses',
}

type Test = (contact: ShortContact) => boolean
/** The kinds of a group, section by section. */
export type PostFilters = ReadonlyMap<PostFilterGroup, readonly (readonly PostFilter[])[]>

const { Accounts, Guests, UnreadMessages, All, CommunicationBlocked, CommunicationRequest } = PostFilter

const isGuest: Test = ({ accountType }) => accountType === AccountType.Guest
const isBlocked: Test = ({ statuses }) => !!statuses?.blocked
const isAsking: Test = ({ statuses }) => !!statuses?.comRequest

/** `is` tells who belongs to the kind; everybody with a status belongs to All, which follows a rule of its own. */
export const POST_FILTERS: Readonly<Record<PostFilter, { label: TextKey; is?: Test }>> = {
  [Accounts]: { label: 'forms.labels.accounts', is: contact => !isGuest(contact) },
  [Guests]: { label: 'forms.labels.guests', is: isGuest },
  [UnreadMessages]: { label: 'forms.labels.read', is: ({ statuses }) => !statuses?.unreadCount },
  [All]: { label: 'forms.labels.all_statuses_filter' },
  [CommunicationBlocked]: { label: 'forms.labels.blocked_accounts', is: isBlocked },
  [CommunicationRequest]: { label: 'forms.labels.invitations', is: isAsking },
}

export const POST_FILTER_GROUPS: Readonly<Record<PostFilterGroup, { label: TextKey; allLabel: TextKey }>> = {
  [PostFilterGroup.AccountType]: { label: 'buttons.filters', allLabel: 'buttons.all_accounts' },
  [PostFilterGroup.Statuses]: { label: 'buttons.statuses', allLabel: 'buttons.all_statuses' },
}

export const CHATS_POST_FILTERS: PostFilters = new Map([
  [PostFilterGroup.AccountType, [[Accounts, Guests]]],
  [PostFilterGroup.Statuses, [[All, CommunicationBlocked, CommunicationRequest], [UnreadMessages]]],
])

export const CONTACTS_POST_FILTERS: PostFilters = new Map([
  [PostFilterGroup.Statuses, [[CommunicationBlocked, CommunicationRequest], [UnreadMessages]]],
])

/** With All active, only contacts with a status stay that is not left out itself. */
export function testPostFilters(contact: ShortContact, active: readonly PostFilter[]): boolean {
  if (!active.length) return true
  const hasShownStatus = [CommunicationBlocked, CommunicationRequest].some(
    filter => !active.includes(filter) && POST_FILTERS[filter].is!(contact),
  )
  const others = active.includes(All)
    ? active.filter(filter => filter !== CommunicationBlocked && filter !== CommunicationRequest)
    : active
  return (!active.includes(All) || hasShownStatus) && others.every(filter => !POST_FILTERS[filter].is?.(contact))
}
