import type { Virtualizer } from '@tanstack/react-virtual'
import { type FocusEvent, type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import { stepFocus } from '../../UI/step-focus'
import type { Row } from './rows'

const PAGE = 10

/** Where a key leads from a place among so many contacts; undefined when it is none of the list's. */
const STEPS: Readonly<Record<string, (place: number, last: number) => number>> = {
  ArrowDown: place => place + 1,
  ArrowUp: place => place - 1,
  PageDown: place => place + PAGE,
  PageUp: place => place - PAGE,
  Home: () => 0,
  End: (_, last) => last,
}

/** Tab comes to one row of a list and leaves it again; arrow keys lead to the others, and along the buttons of a row. */
export function useListKeys<E extends HTMLElement>(
  list: Virtualizer<E, Element>,
  rows: readonly Row[],
  activeId?: string | null,
) {
  const [chosen, setChosen] = useState(activeId)
  const wanted = useRef<number>(null)

  // A row that was out of sight is drawn once the list has scrolled to it.
  useLayoutEffect(() => {
    if (wanted.current === null) return
    const row = list.scrollElement?.querySelector<HTMLElement>(`[data-row="${wanted.current}"] button`)
    if (!row) return
    wanted.current = null
    row.focus({ preventScroll: true })
  })

  const idAt = (index: number) => {
    const row = rows[index]
    return typeof row === 'string' ? undefined : row?.id
  }
  const shown = list.getVirtualItems().filter(({ index }) => idAt(index))
  const stop =
    shown.find(({ index }) => idAt(index) === chosen) ??
    shown.find(({ start }) => start >= (list.scrollOffset ?? 0)) ??
    shown[0]

  /** What a row has opened elsewhere on the page reports here too. */
  const findRow = ({ target, currentTarget }: FocusEvent<HTMLElement> | KeyboardEvent<HTMLElement>) =>
    currentTarget.contains(target as Node) ? (target as Element).closest<HTMLElement>('[data-row]') : null

  const handleFocus = (event: FocusEvent<HTMLElement>) => {
    const row = findRow(event)
    if (row) setChosen(idAt(Number(row.dataset.row)))
  }
  const handleKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    const row = findRow(event)
    if (!row) return
    if (!Object.hasOwn(STEPS, event.key)) return stepFocus(event, 'button', row)
    event.preventDefault()
    const places = rows.flatMap((row, index) => (typeof row === 'string' ? [] : index))
    const last = places.length - 1
    const place = STEPS[event.key](places.indexOf(Number(row.dataset.row)), last)
    wanted.current = places[Math.max(0, Math.min(place, last))]
    list.scrollToIndex(wanted.current, { align: 'auto' })
    setChosen(idAt(wanted.current))
  }
  return { stopIndex: stop?.index, handleFocus, handleKeyDown }
}
