import { useContext, useEffect, useState } from 'react'
import { SessionContext } from '../contexts'

/** Who is in view for a shorter time was only scrolled past: through thousands of people, the server is asked about few. */
const SETTLE_DELAY = 200
/** Who comes back into view within this time is still being watched. */
const RELEASE_DELAY = 1000

/** Whether a user is online, as long as the component shows them. Nobody watches themselves. */
export function useOnlineStatus(userId?: string | null): boolean {
  const session = useContext(SessionContext)
  // Known at once where somebody watches already: no blink when a row comes into view again.
  const [onlineId, setOnlineId] = useState(() =>
    userId && session?.usersStatusesStore.statuses.get(userId) === true ? userId : null,
  )
  const isWatched = Boolean(session && userId && userId !== session.userId)

  useEffect(() => {
    if (!session || !userId || !isWatched) return
    const { subscribe, unsubscribe, callbacksMap } = session.usersStatusesStore
    let isShown = true
    const callback = (id: string, isOnline: unknown) => {
      if (isShown) setOnlineId(isOnline === true ? id : null)
    }
    let timer: ReturnType<typeof setTimeout> | undefined
    if (callbacksMap.has(userId)) subscribe(userId, callback)
    else timer = setTimeout(() => subscribe(userId, callback), SETTLE_DELAY)
    return () => {
      isShown = false
      clearTimeout(timer)
      setTimeout(unsubscribe, RELEASE_DELAY, userId, callback)
    }
  }, [session, userId, isWatched])

  return isWatched && onlineId === userId
}
