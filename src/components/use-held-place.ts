import type { VirtualItem, Virtualizer } from '@tanstack/react-virtual'
import { useLayoutEffect, useRef } from 'react'

/** What is in sight, once the beginning of the list has been scrolled away. */
function getRowsInSight<E extends HTMLElement>({ scrollOffset, options, getVirtualItems }: Virtualizer<E, Element>) {
  if (!scrollOffset || scrollOffset <= options.scrollMargin) return []
  return getVirtualItems().filter(({ end }) => end > scrollOffset)
}

/**
 * Who reads further down a list isn't moved when rows come or go above: nobody should press a row that has just taken
 * another one's place. Changed heights are the virtualizer's own business.
 */
export function useHeldPlace<E extends HTMLElement>(list: Virtualizer<E, Element>, rows: readonly unknown[]) {
  const shownRows = useRef(rows)
  const inSight = useRef<VirtualItem[]>([])
  useLayoutEffect(() => {
    if (inSight.current.length && shownRows.current !== rows) {
      const indexes = new Map(rows.map((_, index) => [list.options.getItemKey(index), index]))
      const shifts = inSight.current.flatMap(({ key, start }) => {
        const index = indexes.get(key)
        return index === undefined ? [] : list.measurementsCache[index].start - start
      })
      // A row that itself went elsewhere takes nobody along.
      const [shift = 0] = shifts.sort((a, b) => Math.abs(a) - Math.abs(b))
      if (shift) list.scrollElement?.scrollBy(0, shift)
    }
    shownRows.current = rows
    inSight.current = getRowsInSight(list)
  })
}
