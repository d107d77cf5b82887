import { type ComponentType, type ReactNode, useEffect, useState } from 'react'
import { Loader } from './Loader/Loader'
import { MissingPart } from './MissingPart/MissingPart'

/** Sooner, a sign of waiting would only flicker. */
const PATIENCE_MS = 500
const PAUSE_MS = 5000

type Wait = 'short' | 'long' | 'failed'

/** What to tell whoever waits: nothing at first, then that it loads, or that it can't and how to try again. */
export type WithNotice<Props> = Props & { wait: Wait; notice?: ReactNode }

/**
 * A component that is fetched when it is first shown; `Meanwhile` stands in for it until then. One that can't be fetched
 * fails alone, and comes by itself once there is a connection. React's own `lazy` would hold it back for 300 ms, and
 * never ask again for one that failed.
 */
export function fetched<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
  Meanwhile: ComponentType<WithNotice<Props>> = ({ notice }) => notice,
) {
  let part: ComponentType<Props> | undefined
  return function Fetched(props: Props) {
    const [Part, setPart] = useState(() => part)
    const [wait, setWait] = useState<Wait>('short')
    const [attempt, setAttempt] = useState(0)
    useEffect(() => {
      if (Part) return
      let isOver = false
      let timer = setTimeout(() => setWait(now => (now === 'short' ? 'long' : now)), PATIENCE_MS)
      const tryAgain = () => setAttempt(attempt + 1)
      const fetchPart = async () => {
        try {
          part = await load()
          if (!isOver) setPart(() => part)
        } catch (error) {
          console.warn('A part of the program is missing:', error)
          if (isOver) return
          setWait('failed')
          addEventListener('online', tryAgain)
          timer = setTimeout(tryAgain, PAUSE_MS)
        }
      }
      void fetchPart()
      return () => {
        isOver = true
        clearTimeout(timer)
        removeEventListener('online', tryAgain)
      }
    }, [Part, attempt])
    if (Part) return <Part {...props} />

    const retry = () => {
      setWait('long')
      setAttempt(attempt + 1)
    }
    const notice = { short: undefined, long: <Loader transparent />, failed: <MissingPart onRetry={retry} /> }[wait]
    return <Meanwhile {...props} wait={wait} notice={notice} />
  }
}
