/*
 * Draws the first receivers of a message as avatars, followed by the number of those left out.
 * listReceivers settles who counts as a receiver for this type of message, and cutReceivers how
 * many of them find room; this component only supplies the facts from message and session.
 */
import { observer } from 'mobx-react-lite'
import { useMessage, useSession } from 'src/components/contexts'
import { Icon } from 'src/components/UI/Icon/Icon'
import { formatBadgeCount } from 'src/components/UI/Indicator/format-badge-count'
import text from 'src/components/UI/theme/text.module.css'
import { MessageReceiver } from './MessageReceiver/MessageReceiver'
import { cutReceivers, listReceivers } from './receivers'

/** `showMore`: a press shows all of them. */
export const MessageReceivers = observer(function MessageReceivers({ showMore }: { showMore: boolean }) {
  const { data, cIsSelf, oDetails } = useMessage()
  const { cFormattedUserData, userId } = useSession()
  // The details can be null, and listReceivers needs them, so nothing is drawn until they are
  // there.
  if (!oDetails) return null
  const facts = { data, cIsSelf, details: oDetails, user: cFormattedUserData, userId }
  const { shown, more } = cutReceivers(listReceivers(facts))
  return (
    <>
      {shown.map((receiver, index) => (
        <MessageReceiver key={index} receiver={receiver} />
      ))}
      {more > 0 && <span className={text.note}>{more < 100 ? `+${more}` : formatBadgeCount(more)}</span>}
      {showMore && <Icon name="arrowDown" size={16} />}
    </>
  )
})
