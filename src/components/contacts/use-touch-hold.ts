import { type TouchEvent, useEffect, useRef } from 'react'

/** Handlers for an element on which a finger may rest: `onHold` then runs, and the touch is no click any more. */
export function useTouchHold(onHold?: () => void, delay = 1000) {
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isHeld = useRef(false)
  const cancel = () => clearTimeout(timer.current)
  useEffect(() => cancel, [])

  return {
    onTouchStart: ({ currentTarget, target }: TouchEvent) => {
      cancel()
      isHeld.current = false
      // What the element has opened elsewhere on the page, a menu for instance, reports here too.
      if (!onHold || !currentTarget.contains(target as Node)) return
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
