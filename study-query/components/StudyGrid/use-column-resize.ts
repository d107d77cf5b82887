import { type PointerEvent as ReactPointerEvent, type RefObject, useState } from 'react'
import { getReadingDirection } from 'src/core/language/reading-direction'
import { MIN_COLUMN_WIDTH } from './grid-columns'

const AUTOSCROLL_EDGE_PX = 40
const AUTOSCROLL_STEP_PX = 5
const AUTOSCROLL_INTERVAL_MS = 16
const AUTOSCROLL_MAX_EXTRA_PX = 2000
const AUTOSCROLL_START_PX = 10

/**
 * Drags the edge of a column. At the end of the grid there is no room left to drag to: there the column goes on growing,
 * and the grid scrolls along with it.
 */
export function useColumnResize(area: RefObject<HTMLElement | null>, setSize: (field: string, width: number) => void) {
  const [resized, setResized] = useState<string | null>(null)

  const startResize = (field: string, event: ReactPointerEvent<HTMLElement>) => {
    if (event.button !== 0) return
    event.preventDefault()
    event.stopPropagation()
    const handle = event.currentTarget
    const direction = getReadingDirection()
    const startX = event.clientX
    const startWidth = handle.parentElement!.getBoundingClientRect().width
    let pointerX = startX
    let extra = 0
    let timer: ReturnType<typeof setInterval> | undefined

    const getTravel = () => (pointerX - startX) * direction
    const apply = () => setSize(field, Math.max(MIN_COLUMN_WIDTH, startWidth + getTravel() + extra))
    const stop = () => {
      clearInterval(timer)
      timer = undefined
    }
    const tick = () => {
      if (extra >= AUTOSCROLL_MAX_EXTRA_PX || !area.current) return stop()
      extra += AUTOSCROLL_STEP_PX
      apply()
      area.current.scrollLeft += AUTOSCROLL_STEP_PX * direction
    }
    const isAtEdge = () => {
      const { left, right } = area.current!.getBoundingClientRect()
      return (direction > 0 ? right - pointerX : pointerX - left) < AUTOSCROLL_EDGE_PX
    }

    handle.setPointerCapture(event.pointerId)
    handle.onpointermove = ({ clientX }) => {
      pointerX = clientX
      apply()
      if (getTravel() < AUTOSCROLL_START_PX || !isAtEdge()) stop()
      else timer ??= setInterval(tick, AUTOSCROLL_INTERVAL_MS)
    }
    // Also when the pointer is taken away, or the grid.
    handle.onlostpointercapture = () => {
      stop()
      handle.onpointermove = null
      setResized(null)
    }
    setResized(field)
  }
  return { resized, startResize }
}
