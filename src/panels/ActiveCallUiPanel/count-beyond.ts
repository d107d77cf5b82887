type Scrolled = Pick<
  HTMLElement,
  'scrollLeft' | 'scrollTop' | 'scrollWidth' | 'scrollHeight' | 'clientWidth' | 'clientHeight'
>

/** Of tiles of one size in a row or a column, those of which less than half is in sight. */
export function countBeyond(list: Scrolled, count: number): { before: number; after: number } {
  const isRow = list.scrollWidth > list.clientWidth
  const [whole, seen, from] = isRow
    ? [list.scrollWidth, list.clientWidth, Math.abs(list.scrollLeft)]
    : [list.scrollHeight, list.clientHeight, list.scrollTop]
  const toTiles = (length: number) => Math.round((length / whole) * count)
  return whole ? { before: toTiles(from), after: count - toTiles(from + seen) } : { before: 0, after: 0 }
}
