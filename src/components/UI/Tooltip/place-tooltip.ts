type Anchor = { top: number; bottom: number; left: number; width: number }
type Size = { width: number; height: number }

const GAP = 6
const EDGE_MARGIN = 8

/** Above the anchor and centred on it; below where the room above is too small, unless it must stay above. */
export function placeTooltip(anchor: Anchor, tip: Size, view: Size, keepAbove = false) {
  const above = anchor.top - GAP - tip.height
  const below = anchor.bottom + GAP
  const fitsBelow = below + tip.height <= view.height - EDGE_MARGIN
  const top = above < EDGE_MARGIN && fitsBelow && !keepAbove ? below : above
  const centred = anchor.left + anchor.width / 2 - tip.width / 2
  const left = Math.max(EDGE_MARGIN, Math.min(centred, view.width - EDGE_MARGIN - tip.width))
  return { top, left }
}
