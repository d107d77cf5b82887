/*
 * Builds the lines that tell what an update ends on this device, as a plain function for a given
 * list of sessions and as a component that follows the store.
 */
import { observer } from 'mobx-react-lite'
import { Environment } from 'src/core/environment/environment'
import { findLosses } from 'src/stores/losses'
import type { SessionStore } from 'src/stores/session/session-store'
import { useRoot } from '../../contexts'
import { type Translate, useTranslation } from '../../UI/use-translation'
import { describeGuests, describeLosses } from './losses-text'

/** What ends here with an update, for whoever accepts one. Nothing where nobody loses anything. */
export function describeUpdateLosses(t: Translate, sessions: SessionStore[]) {
  // `sessions` is walked here and again for the guests, so it must be an array; a map's iterator
  // would be used up after the first pass.
  const losses = findLosses(sessions)
  return describeLosses(
    t,
    losses,
    ...(Environment.isWeb && sessions.length ? [t('content.descriptions.leave_browser')] : []),
    ...describeGuests(t, sessions),
    ...(losses.uncopied ? [t('content.descriptions.delete_before_copied', { devices: losses.uncopied })] : []),
  )
}

export const UpdateLosses = observer(function UpdateLosses() {
  const t = useTranslation()
  return describeUpdateLosses(t, [...useRoot().sessionsStore.oSessions.values()])
})
