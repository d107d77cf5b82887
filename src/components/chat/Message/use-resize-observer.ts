import { useEffect, useEffectEvent } from 'react'
import { debounce } from 'src/core/concurrency/debounce'

/** Tells of an element's size once it has come to rest, from when the element is there until it goes. */
export function useResizeObserver(element: Element | null, callback: () => void, delay: number) {
  const report = useEffectEvent(callback)
  useEffect(() => {
    if (!element) return
    const reportLater = debounce(() => report(), delay)
    const observer = new ResizeObserver(() => reportLater())
    observer.observe(element)
    return () => {
      observer.disconnect()
      reportLater.cancel()
    }
  }, [element, delay])
}
