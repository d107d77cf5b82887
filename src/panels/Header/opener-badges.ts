import { PanelId } from 'src/core/panel-id'
import type { SessionStore } from 'src/stores/session/session-store'

type Badge = { count?: number; blinking?: boolean }

/** What waits behind the opener of a panel. A feature adds the counter of its own panel here. */
export const OPENER_BADGES: Partial<Record<PanelId, (session: SessionStore) => Badge | null>> = {
  [PanelId.Home]: ({ chatStore }) =>
    chatStore?.oUnreadMessages.length ? { count: chatStore.oUnreadMessages.length } : null,
}
