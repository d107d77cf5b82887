import type { ReactNode } from 'react'
import type { Losses } from 'src/stores/losses'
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
