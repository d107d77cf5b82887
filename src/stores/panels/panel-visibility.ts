import { PanelId } from 'src/core/base/panel-id'
import { LOCKED_PANEL_PRIORITY, PANELS, hasMaxWidth } from './panels'

/** Which of the requested panels a window with this many slots shows. */
export function getValidVisibility(
  requestedPanels: Iterable<PanelId>,
  availableSlots: number,
  lockedPanel: PanelId | null,
  fallbackStaticPanel: PanelId | null,
): Set<PanelId> {
  const priority = (panel: PanelId) =>
    panel === lockedPanel ? LOCKED_PANEL_PRIORITY : PANELS[panel].visibilityPriority
  const shown = [...requestedPanels].sort((a, b) => priority(a) - priority(b)).slice(0, availableSlots)
  if (!shown.length && fallbackStaticPanel) shown.push(fallbackStaticPanel)
  // Narrow panels alone don't fill the window.
  const leavesSpace = shown.every(panel => panel === PanelId.Placeholder || hasMaxWidth(panel))
  if (shown.length < availableSlots && leavesSpace) shown.push(PanelId.Placeholder)
  return new Set(shown)
}
