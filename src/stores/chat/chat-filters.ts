import { MessageType } from 'src/core/records/message-enums'
import type { ChatFilters, MessageRecord } from 'src/storage/records'

export const ALL_FILTERS: ChatFilters = {
  incoming: true,
  outgoing: true,
  read: true,
  completed: true,
  qmails: true,
  allQmails: true,
  attachments: true,
  invitations: true,
  calls: true,
  system: true,
}

const KEYS = Object.keys(ALL_FILTERS) as (keyof ChatFilters)[]
export const QMAIL_KINDS = ['allQmails', 'attachments', 'invitations'] as const

export const areAllOn = (filters: ChatFilters) => KEYS.every(key => filters[key])

export const areMixed = (filters: ChatFilters, keys: readonly (keyof ChatFilters)[] = KEYS) =>
  keys.some(key => filters[key]) && !keys.every(key => filters[key])

/** The switch of all qmails moves its three kinds, and follows them. */
export function toggleFilter(filters: ChatFilters, key: keyof ChatFilters): ChatFilters {
  const value = !filters[key]
  const changed = { ...filters, [key]: value }
  if (key === 'qmails') return { ...changed, allQmails: value, attachments: value, invitations: value }
  return { ...changed, qmails: QMAIL_KINDS.every(kind => changed[kind]) }
}

export const toggleAll = (filters: ChatFilters): ChatFilters =>
  areAllOn(filters) ? (Object.fromEntries(KEYS.map(key => [key, false])) as ChatFilters) : ALL_FILTERS

/** Whether a message that comes while the chat is open is shown; the rest is left to the next look into the database. */
export function passesFilters(
  message: Pick<MessageRecord, 'type' | 'senderId' | 'read'>,
  filters: ChatFilters,
): boolean {
  const { type, senderId, read } = message
  if (senderId ? !filters.incoming : !filters.outgoing) return false
  if (read && !filters.read) return false
  if (type === MessageType.Editor) return filters.allQmails
  if (type === MessageType.Call) return filters.calls
  return type !== MessageType.ComAccess || filters.system
}
