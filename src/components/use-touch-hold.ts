import { type TouchEvent, useEffect, useRef } from 'react'

/** Handlers for an element on which a finger may rest: `onHold` then runs, and the touch is no click any more. */
export function useTouchHold(onHold?: () => void, delay = 1000) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isHeld = useRef(false)
  const cancel = () => clearTimeout(timer.current)
  useEffect(() => cancel, [])

  return {
    onTouchStart: () => {
      cancel()
      isHeld.current = false
      if (!onHold) return
      timer.current = setTimeout(() => {
        isHeld.current = true
        onHold()
      }, delay)
    },
    onTouchMove: cancel,
    onTouchEnd: (event: TouchEvent) => {
      cancel()
      if (isHeld.current && event.cancelable) event.preventDefault()
      isHeld.current = false
    },
  }
}
