import { type RefObject, useLayoutEffect, useRef, useState } from 'react'

/** What the header keeps free beside the openers. */
const HEADER_RESERVED_WIDTH = 160
/** What the openers gain where the logo goes. */
const LOGO_WIDTH = 100

/** Whether the strip is too wide to stand beside the rest of the header with its logo. */
export function useScrollable(): [RefObject<HTMLElement | null>, boolean] {
  const strip = useRef<HTMLElement>(null)
  const [scrollable, setScrollable] = useState(false)
  useLayoutEffect(() => {
    const element = strip.current
    const container = element?.parentElement
    if (!element || !container) return
    const observer = new ResizeObserver(() => {
      const [width, room] = [element.offsetWidth, container.clientWidth]
      setScrollable(
        hidesLogo => width + HEADER_RESERVED_WIDTH > window.innerWidth || width > room - (hidesLogo ? LOGO_WIDTH : 0),
      )
    })
    observer.observe(element)
    observer.observe(container)
    return () => observer.disconnect()
  }, [])
  return [strip, scrollable]
}
