import { useEffect } from 'react'
import { Environment } from 'src/core/environment/environment'
import { MessageType } from 'src/core/records/message-enums'
import type { MessageViewModel } from 'src/stores/chat/message-view-model'
import { useRoot, useSession } from '../../contexts'
import { useDelayAfterActivity } from './use-delay-after-activity'

/** What the messages of the chat scroll in. */
export const CHAT_SCROLL_ELEMENT_ID = 'scrollableChat'

/** Follows whether an unread message is in sight; without the chat around it, it never is. */
function useInScreen({ oRead, cIsReady, setIsInScreen }: MessageViewModel, box: Element | null) {
  const isWatched = cIsReady && !oRead
  useEffect(() => {
    const root = document.getElementById(CHAT_SCROLL_ELEMENT_ID)
    if (!isWatched || !box || !root?.contains(box)) return
    const observer = new IntersectionObserver(entries => setIsInScreen(entries.at(-1)!.isIntersecting), { root })
    observer.observe(box)
    return () => {
      observer.disconnect()
      setIsInScreen(false)
    }
  }, [isWatched, box, setIsInScreen])
}

/** Marks a message as read once somebody has had it in front of them for a while, whole and with all its files. */
export function useAutoRead(message: MessageViewModel, box: Element | null) {
  const { oWindowIsFocused } = useRoot()
  const { userSettingsStore, panelsStore } = useSession()
  const { oAutoreadMessagePeriod } = userSettingsStore
  const { data, oRead, oIsInScreen, oIsContentCollapsable, oIsContentOpened, cHasAllFiles } = message
  useInScreen(message, box)
  const isWhole = data.type !== MessageType.Editor || !oIsContentCollapsable || oIsContentOpened
  const isSeen = oIsInScreen && panelsStore.cChatIsVisible && (Environment.isMobileApp || oWindowIsFocused)
  // What is being answered was read when its answer was begun.
  const isWanted = !message.isLinked && !message.isKeptUnread
  const isEligible = !oRead && isWanted && oAutoreadMessagePeriod > 0 && isSeen && isWhole && cHasAllFiles
  useDelayAfterActivity(isEligible, CHAT_SCROLL_ELEMENT_ID, oAutoreadMessagePeriod, () => {
    message.readMessage().catch(error => console.error(`Message ${data.id} is still unread`, error))
  })
}
