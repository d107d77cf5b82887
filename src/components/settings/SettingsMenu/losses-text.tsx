import type { ReactNode } from 'react'
import { Environment } from 'src/core/environment/environment'
import type { Losses } from 'src/stores/losses'
import type { SessionStore } from 'src/stores/session/session-store'
import type { Translate } from '../../UI/use-translation'

/** A line for each thing that would be lost, after those that are `given`. */
export function describeLosses(t: Translate, { messages, hasDraft, hasCall }: Losses, ...given: string[]): ReactNode[] {
  const lines = [
    ...given,
    ...(hasCall ? [t('content.descriptions.leave_call')] : []),
    ...(messages ? [t('content.descriptions.leave_unsent', { count: messages })] : []),
    ...(hasDraft ? [t('content.descriptions.leave_draft')] : []),
  ]
  return lines.map(line => <div key={line}>{line}</div>)
}

/** Apps keep what their users have, but nothing of guests. Browsers keep nothing of anybody, which is said of all together. */
export const describeGuests = (t: Translate, sessions: Iterable<Pick<SessionStore, 'guestData'>>): string[] =>
  [...sessions].flatMap(({ guestData }) =>
    !Environment.isWeb && guestData ? t('flash.guest_session_will_end', { guestName: guestData.name }) : [],
  )
