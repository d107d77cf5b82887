/*
 * Draws the sign for the state of a message. The flags of the view model and the result of
 * useArrival are gathered into plain facts, from which getMessageStatus picks icons and text; the
 * colours and movement are chosen here, from the same flags. The sign is then drawn as two halves,
 * as a plain image, or as a button that marks the message as read.
 */
import { observer } from 'mobx-react-lite'
import { useMessage } from 'src/components/contexts'
import { classNames } from 'src/components/UI/class-names'
import { Icon } from 'src/components/UI/Icon/Icon'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { useTranslation } from 'src/components/UI/use-translation'
import { useArrival } from '../use-arrival'
import styles from './MessageStatus.module.css'
import { getMessageStatus } from './message-status'

/** How far a message has come. While it is unread, a press on the sign reads it. */
export const MessageStatus = observer(function MessageStatus() {
  const t = useTranslation()
  const message = useMessage()
  const { data, isOutgoing, oRead, readMessage } = message
  const { cCompleted, cDelegated, cDeliveringFailed, cDeliveryUnknown, oSending } = message
  const arrival = useArrival()
  const { icon, lowerIcon, tooltip } = getMessageStatus({
    type: data.type,
    isOutgoing,
    isRead: oRead,
    isLinking: Boolean(data.linkedId),
    completed: cCompleted,
    declined: Boolean(data.cDeclined),
    delegated: cDelegated,
    sending: oSending,
    failed: cDeliveringFailed,
    unknown: cDeliveryUnknown,
    receiving: arrival === 'arriving',
    lost: arrival === 'lost',
    stage: message.oCaStage,
  })
  // Types for which getMessageStatus knows no icon have no sign at all.
  if (!icon) return null
  const text = tooltip && t(tooltip)
  const read = () => {
    // Nobody awaits a click handler, so a rejection has to be caught here. The sign follows oRead
    // and therefore stays a button, to be pressed again.
    readMessage().catch(error => console.error(`Message ${data.id} is still unread`, error))
  }
  // These classes do not exclude each other: a message that is being sent is both waiting and
  // processing. The text, in contrast, names just one state.
  const look = classNames(
    styles.status,
    message.cIsReady && !cCompleted && styles.waiting,
    (oSending || arrival === 'arriving') && styles.processing,
    (cDeliveringFailed || cDeliveryUnknown || arrival === 'lost') && styles.failed,
    !oRead && styles.unread,
  )
  if (lowerIcon) {
    return (
      <Tooltip text={text}>
        <span role="img" aria-label={text} className={classNames(look, styles.halves)}>
          <Icon name={icon} size={16} />
          <Icon name={lowerIcon} size={16} />
        </span>
      </Tooltip>
    )
  }
  const glyph = <Icon name={icon} size={16} />
  // Only an unread message gets a real button, which the keyboard can reach too; once read, the
  // same glyph is an image with a label.
  return (
    <Tooltip text={text}>
      {oRead ? (
        <span role="img" aria-label={text} className={look}>
          {glyph}
        </span>
      ) : (
        <button type="button" aria-label={text} className={look} onClick={read}>
          {glyph}
        </button>
      )}
    </Tooltip>
  )
})
