import type { TextKey } from 'src/core/language/i18n'
import { PanelId } from 'src/core/base/panel-id'

/** The width that a panel needs, and so the width of one slot of the window. */
export const PANEL_MIN_WIDTH = 320
const SIDE_PANEL_MAX_WIDTH = 400

/** The panel that was opened last is kept before all others. */
export const LOCKED_PANEL_PRIORITY = -1

/** A panel's width in pixels; panels without an entry are not shown. */
export type PanelWidths = Partial<Record<PanelId, number>>

const UNLIMITED = Number.POSITIVE_INFINITY

/** Offered at all times, and what the window falls back to. */
const MAIN = { static: true, restore: true }
const REMEMBERED = { static: false, restore: true }
const PASSING = { static: false, restore: false }

/**
 * `order`: from left to right. `visibilityPriority`: the lower, the longer a panel keeps its place in a narrow window.
 * `restore`: the width is remembered.
 */
const row = <Icon extends string>(
  order: number,
  visibilityPriority: number,
  name: TextKey | '',
  icon: Icon,
  maxWidth: number,
  kind = PASSING,
) => ({ order, visibilityPriority, name, icon, maxWidth, ...kind })

export const PANELS = {
  [PanelId.Home]: row(1, 1, 'buttons.home', 'home', SIDE_PANEL_MAX_WIDTH, MAIN),
  [PanelId.Dialog]: row(2, 2, 'buttons.dialog', 'clouds', UNLIMITED, MAIN),
  [PanelId.WebApps]: row(3, 3, 'buttons.navigator', 'webGateway', UNLIMITED, MAIN),
  [PanelId.CallerBoard]: row(4, 4, 'buttons.caller_board', 'incomingHoldCalls', SIDE_PANEL_MAX_WIDTH, REMEMBERED),
  [PanelId.ActiveCall]: row(101, 0, 'buttons.active_call', 'call', UNLIMITED),
  [PanelId.Auth]: row(102, 101, 'buttons.auth', 'login', SIDE_PANEL_MAX_WIDTH),
  [PanelId.MyProfile]: row(103, 102, 'buttons.my_profile', 'user', SIDE_PANEL_MAX_WIDTH),
  [PanelId.ViewProfile]: row(104, 103, 'buttons.manage_contact', 'contactAccount', SIDE_PANEL_MAX_WIDTH),
  [PanelId.Viewer]: row(105, 104, 'buttons.viewer', 'viewerPanel', UNLIMITED),
  [PanelId.AdminPanel]: row(106, 105, 'buttons.company', 'adminPanel', SIDE_PANEL_MAX_WIDTH),
  [PanelId.BusinessAdmin]: row(107, 106, 'buttons.business', 'businessUser', SIDE_PANEL_MAX_WIDTH),
  [PanelId.Jobs]: row(108, 107, 'buttons.expired_messages', 'logBookPanel', SIDE_PANEL_MAX_WIDTH),
  [PanelId.Placeholder]: row(9999, 9999, '', 'gear', UNLIMITED),
}

export const PANELS_IN_ORDER: readonly PanelId[] = Object.values(PanelId).sort(
  (a, b) => PANELS[a].order - PANELS[b].order,
)

export const hasMaxWidth = (panel: PanelId) => Number.isFinite(PANELS[panel].maxWidth)

/** How many panels fit side by side. */
export const getSlots = (windowWidth: number) => Math.max(1, Math.floor(windowWidth / PANEL_MIN_WIDTH))

/** The panels of a record, in the order in which they were put there. */
export const panelsOf = (widths: PanelWidths) => Object.keys(widths) as PanelId[]
