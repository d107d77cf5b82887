import { useCallback, useEffect, useRef, useState } from 'react'

const HIDE_MS = 3000

/** What lies over a picture goes a while after the last movement. */
export function useFleeting() {
  const [isShown, setIsShown] = useState(false)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])
  const hide = useCallback(() => {
    clearTimeout(timer.current)
    setIsShown(false)
  }, [])
  /** Until it is called again with nothing. */
  const keep = useCallback(() => clearTimeout(timer.current), [])
  const show = useCallback(() => {
    clearTimeout(timer.current)
    timer.current = setTimeout(setIsShown, HIDE_MS, false)
    setIsShown(true)
  }, [])
  return { isShown, show, hide, keep }
}
