import type { ErrorEntry } from 'src/core/failures/error-queues'
import type { TextKey } from 'src/core/language/i18n'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from '../contacts/contact-names'

/** Why somebody was signed out: as they read it themselves, and as others do who are signed in here, too. */
const ENDS: readonly (readonly [own: TextKey, ofOthers: TextKey])[] = [
  ['flash.errors.account_deleted', 'flash.errors.other_account_deleted'],
  ['flash.errors.session_ended', 'flash.errors.other_session_ended'],
  ['flash.errors.session_ended_lost', 'flash.errors.other_session_ended_lost'],
  ['flash.errors.guest_session_ended', 'flash.errors.other_session_ended'],
]

export function nameEnd(entry: ErrorEntry, user: ShortContact | null): ErrorEntry {
  const message = ENDS.find(([own]) => own === entry.message)?.[1]
  if (!message || !user) return entry
  return { message, options: { ...entry.options, name: getContactFullName(user) } }
}

/** Those of the notices that tell why somebody was signed out, each once and without a name. */
export function listEnds(entries: readonly ErrorEntry[]): ErrorEntry[] {
  const ends = entries.flatMap(({ message, options }) => {
    const own = ENDS.find(texts => texts.some(text => text === message))?.[0]
    const { name: _, ...rest } = options ?? {}
    return own ? [{ message: own, options: rest }] : []
  })
  return ends.filter(({ message }, i) => ends.findIndex(end => end.message === message) === i)
}
