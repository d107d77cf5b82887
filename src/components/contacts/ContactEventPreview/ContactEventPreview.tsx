/*
 * Puts the time, an icon if there is one and a short text of a chat's last event side by side. The
 * words and the icon come from getEventPreview, while isToday decides how the time is written.
 * Both isToday and the formatter get the same timezone; with different ones a row could show a
 * clock time for an event of yesterday.
 */
import { observer } from 'mobx-react-lite'
import { formatDateTime } from 'src/core/language/formatters'
import type { LastEvent } from 'src/core/records/message-enums'
import { getNow } from 'src/core/time/now'
import type { TimeZone } from 'src/core/time/time-zones'
import { Icon } from '../../UI/Icon/Icon'
import text from '../../UI/theme/text.module.css'
import { useTranslation } from '../../UI/use-translation'
import styles from './ContactEventPreview.module.css'
import { getEventPreview, isToday } from './event-text'

type Props = { event: LastEvent; updatedAt: number; use24HourTime?: boolean; timezone?: TimeZone }

/** The newest event of the chat with a contact, on one line. */
export const ContactEventPreview = observer(function ContactEventPreview(props: Props) {
  const { event, updatedAt, use24HourTime, timezone } = props
  const t = useTranslation()
  // Seen at 23:59:55, an event of 23:59:50 shows its time with seconds; ten seconds later it would
  // show its date alone.
  const shown = isToday(updatedAt, getNow(), timezone) ? { time: true, seconds: true } : { date: true }
  const preview = getEventPreview(event, t)
  return (
    <div className={styles.preview}>
      <time className={styles.time}>
        {formatDateTime({ timestamp: updatedAt, timezone, use24Hours: use24HourTime, ...shown })}
      </time>
      {preview.icon && <Icon name={preview.icon} size={16} />}
      <span className={text.cut}>{preview.text}</span>
    </div>
  )
})
