import { useEffect, useEffectEvent } from 'react'

const ACTIVITY_EVENTS = ['mousedown', 'mousemove', 'touchstart', 'touchmove'] as const

/** While enabled, waits for a sign of life on an element, and then for the delay; runs once. */
export function useDelayAfterActivity(enabled: boolean, elementId: string, delay: number, callback: () => void) {
  const run = useEffectEvent(callback)
  useEffect(() => {
    const element = enabled ? document.getElementById(elementId) : null
    if (!element) return
    const stop = new AbortController()
    let timer: ReturnType<typeof setTimeout> | undefined
    const start = () => {
      stop.abort()
      timer = setTimeout(() => run(), delay)
    }
    for (const event of ACTIVITY_EVENTS) element.addEventListener(event, start, { signal: stop.signal, passive: true })
    return () => {
      stop.abort()
      clearTimeout(timer)
    }
  }, [enabled, elementId, delay])
}
