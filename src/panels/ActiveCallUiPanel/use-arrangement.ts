import { useLayoutEffect, useState } from 'react'
import { flushSync } from 'react-dom'

/** What follows from an element's size. The component is drawn anew only when that is something else. */
export function useArrangement<T>(arrange: (width: number, height: number) => T, ...causes: unknown[]) {
  const [element, setElement] = useState<HTMLElement | null>(null)
  const [arrangement, setArrangement] = useState<T | null>(null)
  useLayoutEffect(() => {
    if (!element) return
    let known = ''
    const update = () => {
      const { clientWidth: width, clientHeight: height } = element
      if (!width || !height) return // out of sight it stays as it is
      const next = arrange(width, height)
      const text = JSON.stringify(next)
      if (text === known) return
      known = text
      setArrangement(next)
    }
    update()
    // In the same frame, or all would be drawn twice.
    const observer = new ResizeObserver(() => flushSync(update))
    observer.observe(element)
    return () => observer.disconnect()
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- the causes say when it arranges in another way
  }, [element, ...causes])
  return [arrangement, setElement] as const
}
