import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** What the header keeps free beside the openers. */
const HEADER_RESERVED_WIDTH = 160

/** Whether the strip is too wide to stand beside the rest of the header. */
export function useScrollable(): [RefObject<HTMLElement | null>, boolean] {
  const strip = useRef<HTMLElement>(null)
  const [scrollable, setScrollable] = useState(false)
  useLayoutEffect(() => {
    const element = strip.current
    if (!element) return
    const observer = new ResizeObserver(() =>
      setScrollable(element.offsetWidth + HEADER_RESERVED_WIDTH > window.innerWidth),
    )
    observer.observe(element)
    observer.observe(document.body) // the window, but not a phone's keyboard
    return () => observer.disconnect()
  }, [])
  return [strip, scrollable]
}
