import { useEffect, useEffectEvent } from 'react'

/** Calls the handler for each press of a key anywhere in the document that nobody kept to himself. */
export function useKeyPress(key: string, handler: (event: KeyboardEvent) => void, enabled = true) {
  const handle = useEffectEvent(handler)
  useEffect(() => {
    if (!enabled) return
    // A press that opened the component is still on its way to the document, and is not meant for it.
    const since = performance.now()
    const listener = (event: KeyboardEvent) => {
      if (event.key === key && event.timeStamp >= since) handle(event)
    }
    document.addEventListener('keydown', listener)
    return () => document.removeEventListener('keydown', listener)
  }, [key, enabled])
}
