/**
 * A selection holds each tile whole or not at all: half a tile could neither be copied nor deleted. Null when it does
 * already.
 */
export function widenOverTiles(range: Range, tiles: Iterable<Element>): Range | null {
  const whole = range.cloneRange()
  for (const tile of tiles) {
    if (!range.intersectsNode(tile)) continue
    const place = range.cloneRange()
    place.selectNode(tile)
    if (whole.compareBoundaryPoints(Range.START_TO_START, place) > 0) whole.setStartBefore(tile)
    if (whole.compareBoundaryPoints(Range.END_TO_END, place) < 0) whole.setEndAfter(tile)
  }
  const isSame =
    !whole.compareBoundaryPoints(Range.START_TO_START, range) && !whole.compareBoundaryPoints(Range.END_TO_END, range)
  return isSame ? null : whole
}
