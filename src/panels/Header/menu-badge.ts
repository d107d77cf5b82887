import type { EnvironmentFacts } from 'src/core/environment/environment'
import type { RootStore } from 'src/stores/root-store'

/** What waits behind the main menu, and is seen nowhere else. */
export function countMenuBadge(
  { sessionsStore, updatesStore }: Pick<RootStore, 'sessionsStore' | 'updatesStore'>,
  { isWeb, isDev }: Pick<EnvironmentFacts, 'isWeb' | 'isDev'>,
): number {
  // The menu of a browser has no company administration.
  const requests =
    isWeb && !isDev ? 0 : (sessionsStore.cActiveSession?.oCompanyAdmin?.cTotalParticipationRequestsCount ?? 0)
  // With one session its own openers show what waits.
  const unread = sessionsStore.oSessions.size > 1 ? sessionsStore.cUnreadMessagesCount : 0
  return requests + unread + (updatesStore.oUpdate ? 1 : 0)
}
