/*
 * Finds the badge of a panel's opener through a table of small functions that read the session.
 * Null means no badge, and a panel without an entry gets null as well.
 */
import { compareStructural, computed } from 'mobx'
import { capBadgeCount } from 'src/components/UI/Indicator/format-badge-count'
import { PanelId } from 'src/core/base/panel-id'
import type { SessionStore } from 'src/stores/session/session-store'

type Badge = { count?: number; blinking?: boolean }

/**
 * A missing count is taken as 0, and 0 gives null, so no opener shows a zero.
 */
const counted = (count = 0): Badge | null => (count > 0 ? { count: capBadgeCount(count) } : null)

/** What waits behind the opener of a panel. A feature adds the counter of its own panel here. */
const OPENER_BADGES: Partial<Record<PanelId, (session: SessionStore, isVisible: boolean) => Badge | null>> = {
  [PanelId.CallerBoard]: ({ _root }, isVisible) => {
    const held = _root.sessionsCallsStore?.cHeldCalls.length ?? 0
    const count = held + (_root.sessionsCallsStore?.cIncomingCalls.length ?? 0)
    return count && !isVisible ? { count, blinking: held > 0 } : null
  },
  [PanelId.ActiveCall]: (_, isVisible) => (isVisible ? null : { blinking: true }),
  [PanelId.Home]: ({ chatStore }) => counted(chatStore.oUnreadMessages.length),
  [PanelId.Jobs]: ({ jobsManagerStore }) => counted(jobsManagerStore.cFailedJobsCount.external),
  [PanelId.AdminPanel]: ({ oCompanyAdmin }) => counted(oCompanyAdmin?.cTotalParticipationRequestsCount),
}

/**
 * The structural comparison lets an observer depend on the badge's content. When 250 unread
 * messages become 251, the capped badge stays { count: 100 } and causes no new drawing.
 */
export const getOpenerBadge = (panel: PanelId, session: SessionStore, isVisible: boolean): Badge | null =>
  computed(() => OPENER_BADGES[panel]?.(session, isVisible) ?? null, { equals: compareStructural }).get()
