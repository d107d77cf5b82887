import { useEffect, useState } from 'react'
import { useMessage, useSession } from 'src/components/contexts'
import { MessageType } from 'src/core/records/message-enums'

/** Between two files nothing comes for a moment, which is no reason to worry anybody. */
const PAUSE_MS = 10_000

export type Arrival = 'arriving' | 'missing' | 'lost'

/** What becomes of the files of a received message that are not here yet; null where none is missing. */
export function useArrival(): Arrival | null {
  const { data, isOutgoing, cIsReady, cCompleted, cReceiving } = useMessage()
  const { oExternalJobTimeout, oInternalJobTimeout } = useSession().userSettingsStore
  const [age] = useState(() => Date.now() - (data.savedAt ?? data.createdAt))
  const [isQuiet, setIsQuiet] = useState(age >= PAUSE_MS)
  const [wasReceiving, setWasReceiving] = useState(cReceiving)
  if (cReceiving !== wasReceiving) {
    setWasReceiving(cReceiving)
    setIsQuiet(false)
  }

  useEffect(() => {
    const timer = cReceiving ? undefined : setTimeout(() => setIsQuiet(true), PAUSE_MS)
    return () => clearTimeout(timer)
  }, [cReceiving])

  if (data.type !== MessageType.Editor || isOutgoing || !cIsReady || cCompleted) return null
  if (cReceiving || !isQuiet) return 'arriving'
  // Whoever has sent them has given up by then.
  return age >= Math.max(oExternalJobTimeout, oInternalJobTimeout) ? 'lost' : 'missing'
}
