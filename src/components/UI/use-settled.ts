import { useEffect, useState } from 'react'

/** A press on its way, and the second one of a double click, are not meant for what has just come up, unread. */
const SETTLE_MS = 500

/** Whether what is on show has been there for long enough to be answered; `first` says what holds from the beginning. */
export function useSettled<T>(shown: T, first?: T): boolean {
  const [settled, setSettled] = useState(() => first)
  useEffect(() => {
    const timer = setTimeout(setSettled, SETTLE_MS, () => shown)
    return () => clearTimeout(timer)
  }, [shown])
  return shown === settled
}
