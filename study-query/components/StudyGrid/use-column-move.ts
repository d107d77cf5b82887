/*
 * Lets a column title be dragged sideways to a new place. While the pointer moves, the hook works
 * out the order that a drop would give and exposes it as move; setOrder is called only once, on
 * release.
 */
import { type PointerEvent as ReactPointerEvent, type RefObject, useState } from 'react'
import { getReadingDirection } from 'src/core/language/reading-direction'

/** Less is a press that sorts. */
const START_PX = 6

export type ColumnMove = { field: string; x: number; y: number; order: string[] }

/** The order when a column is let go at a place: behind all columns whose middle lies before it. */
export function moveColumn(middles: readonly (readonly [field: string, middle: number])[], field: string, x: number) {
  const others = middles.filter(([other]) => other !== field)
  const before = others.filter(([, middle]) => middle < x).map(([other]) => other)
  return [...before, field, ...others.map(([other]) => other).filter(other => !before.includes(other))]
}

/** Drags a title to another place. A finger scrolls there. */
export function useColumnMove(head: RefObject<HTMLElement | null>, setOrder: (order: string[]) => void) {
  const [move, setMove] = useState<ColumnMove | null>(null)

  const startMove = (field: string, event: ReactPointerEvent<HTMLElement>) => {
    if (event.button !== 0 || event.pointerType === 'touch') return
    const title = event.currentTarget
    const { clientX: startX, pointerId } = event
    // Kept outside React state so that the handlers read the newest value. Null means that the
    // drag hasn't begun.
    let last: ColumnMove | null = null

    // Keeps the moves coming to this title when the pointer leaves it.
    title.setPointerCapture(pointerId)
    title.onpointermove = ({ clientX, clientY }) => {
      // Only sideways travel counts, and only until the drag begins; after that the pointer may
      // come back close to its start.
      if (!last && Math.abs(clientX - startX) < START_PX) return
      const direction = getReadingDirection()
      const cells = [...head.current!.querySelectorAll<HTMLElement>('[data-field]')]
      // Times a direction of -1, right-to-left middles 300, 200, 100 become -300, -200, -100,
      // which rise in reading order. The pointer's x is turned the same way.
      const middles = cells.map(cell => {
        const { left, right } = cell.getBoundingClientRect()
        return [cell.dataset.field!, ((left + right) / 2) * direction] as const
      })
      last = { field, x: clientX, y: clientY, order: moveColumn(middles, field, clientX * direction) }
      setMove(last)
    }
    const end = (isDone: boolean) => {
      title.onpointermove = title.onpointerup = title.onpointercancel = null
      if (last && isDone) {
        setOrder(last.order)
        // The press that follows would sort.
        window.addEventListener('click', stopClick, { capture: true, once: true })
        // If no click follows the release, the listener must go, or it would swallow the next real
        // one.
        setTimeout(() => window.removeEventListener('click', stopClick, true))
      }
      setMove(null)
    }
    title.onpointerup = () => end(true)
    title.onpointercancel = () => end(false)
  }
  return { move, startMove }
}

/**
 * Defined once outside the hook, because removing a listener needs the same function that was
 * added.
 */
const stopClick = (event: Event) => event.stopPropagation()
