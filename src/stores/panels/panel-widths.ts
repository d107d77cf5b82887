import type { PanelId } from 'src/core/base/panel-id'
import { PANEL_MIN_WIDTH, PANELS, type PanelWidths, getSlots, hasMaxWidth, panelsOf } from './panels'

const sum = (widths: PanelWidths) => Object.values(widths).reduce((total, width) => total + width, 0)

/** Scales the widths to a common width; a panel that meets a limit stays there, and the others share the rest. */
export function resizePanelsToWidth(currState: PanelWidths, targetWidth: number): PanelWidths {
  const ratio = targetWidth / sum(currState)
  const limited: PanelWidths = {}
  const scaled: PanelWidths = {}
  let exceeded = false
  for (const panel of panelsOf(currState)) {
    const { maxWidth } = PANELS[panel]
    const width = Math.floor((currState[panel] ?? 0) * ratio)
    exceeded ||= width < PANEL_MIN_WIDTH || width > maxWidth
    if (width <= PANEL_MIN_WIDTH) limited[panel] = PANEL_MIN_WIDTH
    else if (width >= maxWidth) limited[panel] = maxWidth
    else scaled[panel] = width
  }
  if (!exceeded || !panelsOf(scaled).length) return { ...limited, ...scaled }
  const others = Object.fromEntries(panelsOf(scaled).map(panel => [panel, currState[panel]]))
  return { ...limited, ...resizePanelsToWidth(others, targetWidth - sum(limited)) }
}

/**
 * The widths of the visible panels in a window: as they are, scaled to fit. `minified` are the panels that the user
 * has dragged to the minimum; they stay there as long as another panel can take the space.
 */
export function calculatePanelWidths(
  panels: Iterable<PanelId>,
  windowWidth: number,
  current: PanelWidths,
  minified: ReadonlySet<PanelId>,
): PanelWidths {
  const shown = [...panels]
  // With one slot the panel fills the window, whatever its width.
  if (getSlots(windowWidth) === 1 && shown.length === 1) return { [shown[0]]: 1 }

  // The width that a panel had alone in a window of one slot says nothing.
  const widthOf = (panel: PanelId) => {
    const width = current[panel] ?? 0
    return width < PANEL_MIN_WIDTH ? 0 : width
  }
  const flexible = shown.filter(panel => !hasMaxWidth(panel) && widthOf(panel))
  const average = flexible.reduce((total, panel) => total + widthOf(panel), 0) / (flexible.length || 1)
  const fixed = shown.filter(panel => minified.has(panel))
  const start = shown
    .filter(panel => !minified.has(panel))
    .map(panel => [panel, widthOf(panel) || Math.max(hasMaxWidth(panel) ? 0 : average, PANEL_MIN_WIDTH)])
  const scaled = resizePanelsToWidth(Object.fromEntries(start), windowWidth - fixed.length * PANEL_MIN_WIDTH)
  const widths: PanelWidths = { ...scaled, ...Object.fromEntries(fixed.map(panel => [panel, PANEL_MIN_WIDTH])) }
  const tail = resolveTail(widths, windowWidth - sum(widths), minified)
  if (tail) console.warn('Tail was not fully resolved!', tail)
  return widths
}

/** Hands out the pixels that scaling has left over, or takes back those too many; returns what nobody could take. */
function resolveTail(widths: PanelWidths, tail: number, minified: ReadonlySet<PanelId>): number {
  const rank = (panel: PanelId) => Number(minified.has(panel))
  const compare = (a: PanelId, b: PanelId) => rank(a) - rank(b) || PANELS[a].maxWidth - PANELS[b].maxWidth || 0 // two unlimited ones give NaN
  for (const panel of panelsOf(widths).sort(compare)) {
    const width = widths[panel] ?? 0
    const change = tail > 0 ? Math.min(PANELS[panel].maxWidth - width, tail) : Math.max(PANEL_MIN_WIDTH - width, tail)
    widths[panel] = width + change
    tail -= change
  }
  return tail
}
