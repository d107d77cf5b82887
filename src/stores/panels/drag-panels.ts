import type { PanelId } from 'src/core/base/panel-id'
import { PANEL_MIN_WIDTH, PANELS, type PanelWidths } from './panels'

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)

/** Takes `amount` from the capacities, the first ones first. */
function spread(capacities: number[], amount: number): number[] {
  return capacities.map(capacity => {
    const part = Math.min(capacity, amount)
    amount -= part
    return part
  })
}

/**
 * The widths after the right border of a panel was moved by `delta` pixels. `panels` stand from left to right; those
 * nearest to the border change first, and where they can't, the ones behind them do.
 */
export function dragPanels(panels: readonly PanelId[], start: PanelWidths, index: number, delta: number): PanelWidths {
  const width = (panel: PanelId) => start[panel] ?? 0
  const shrinkable = (panel: PanelId) => Math.max(0, width(panel) - PANEL_MIN_WIDTH)
  const growable = (panel: PanelId) => Math.max(0, PANELS[panel].maxWidth - width(panel))

  const left = panels.slice(0, index + 1).reverse()
  const right = panels.slice(index + 1)
  const [leftCapacities, rightCapacities] =
    delta < 0 ? [left.map(shrinkable), right.map(growable)] : [left.map(growable), right.map(shrinkable)]
  const moved = Math.min(Math.abs(delta), sum(leftCapacities), sum(rightCapacities))
  const sign = Math.sign(delta)
  const change = (side: PanelId[], capacities: number[], direction: number) =>
    spread(capacities, moved).map((part, i) => [side[i], width(side[i]) + direction * part] as const)
  return Object.fromEntries([...change(left, leftCapacities, sign), ...change(right, rightCapacities, -sign)])
}
