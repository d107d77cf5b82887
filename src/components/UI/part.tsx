import { type ReactNode, useEffect, useState } from 'react'
import { FetchedPart } from 'src/core/loading/fetched-part'
import { nextChance } from 'src/core/loading/program-parts'
import { Loader } from './Loader/Loader'
import { MissingPart } from './MissingPart/MissingPart'

/** Sooner, a sign of waiting would only flicker. */
const PATIENCE_MS = 500

type Wait = 'short' | 'long' | 'failed'

/** What to tell whoever waits: nothing at first, then that it loads, or that it can't and how to try again. */
export type Waiting = { wait: Wait; notice?: ReactNode }

/** Fetches a part of the program if nobody has yet. One that can't be fetched comes by itself once there is a connection. */
export function usePart<Part extends object>(
  fetched: FetchedPart<Part>,
  isNeeded = true,
): Waiting & { part: Part | undefined } {
  const [, setFetched] = useState(false)
  const [wait, setWait] = useState<Wait>('short')
  const [attempt, setAttempt] = useState(0)
  const part = fetched.oPart
  const isMissing = isNeeded && !part
  useEffect(() => {
    if (!isMissing) return
    let isOver = false
    const timer = setTimeout(() => setWait(now => (now === 'short' ? 'long' : now)), PATIENCE_MS)
    const fetchPart = async () => {
      try {
        await fetched.use()
        if (!isOver) setFetched(true)
      } catch (error) {
        console.warn('A part of the program is missing:', error)
        if (!isOver) setWait('failed')
        await nextChance()
        if (!isOver) setAttempt(attempt + 1)
      }
    }
    void fetchPart()
    return () => {
      isOver = true
      clearTimeout(timer)
    }
  }, [fetched, isMissing, attempt])

  const retry = () => {
    setWait('long')
    setAttempt(attempt + 1)
  }
  const notices = { short: undefined, long: <Loader transparent />, failed: <MissingPart onRetry={retry} /> }
  return { part, wait, notice: isMissing ? notices[wait] : undefined }
}

/** A hook for a part that is the same for everybody. */
export function createPartHook<Part extends object>(load: () => Promise<Part>) {
  const fetched = new FetchedPart(load)
  return (isNeeded?: boolean) => usePart(fetched, isNeeded)
}
