/*
 * Lists the participants of a past call, each with a bar that shows when they were in it. The
 * caller's own events set the frame, and every bar is scaled to it, so the bars can be compared
 * with each other. The same frame gives the date and the times in the heading.
 */
import type { ReactNode } from 'react'
import { formatDateTime } from 'src/core/language/formatters'
import type { TextKey } from 'src/core/language/i18n'
import type { TimeZone } from 'src/core/time/time-zones'
import type { CallParticipants } from 'src/stores/chat/message-people'
import { ContactItem } from '../../contacts/ContactItem/ContactItem'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { classNames } from '../../UI/class-names'
import { Icon } from '../../UI/Icon/Icon'
import { Tooltip } from '../../UI/Tooltip/Tooltip'
import { useTranslation } from '../../UI/use-translation'
import styles from './CallHistoryModal.module.css'
import { type CallSegment, getFrame, getSegments, sortParticipants } from './call-timeline'

type Props = {
  /** A translation key. */
  title: TextKey
  /** Who placed the call. */
  ownerId: string
  /** The user. */
  localId: string
  /**
   * Participants by user id; the caller's entry is looked up in it by the owner id.
   */
  history: CallParticipants
  use24HoursTime: boolean
  timezone?: TimeZone
  /**
   * Drawn below the last participant.
   */
  after?: ReactNode
  onConfirm: () => void
}

/** Who was in a call, and when. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function CallHistoryModal(props: Props) {
  const { ownerId, localId, history, timezone } = props
  const t = useTranslation()
  // If the caller isn't in the map or has no events, the frame is 0 long and starts at 0. The
  // heading then stays away and the bars are empty, but the people are still listed.
  const frame = getFrame(history.get(ownerId)?.history)
  // The heading leaves the seconds out; the tooltips ask for them, as a stretch may be shorter
  // than a minute.
  const formatTime = (timestamp: number, seconds?: boolean) =>
    formatDateTime({ timestamp, timezone, use24Hours: props.use24HoursTime, time: true, seconds })
  return (
    <ConfirmModal
      title={t(props.title)}
      noSidePaddings
      description={
        frame.start > 0 && (
          <>
            {formatDateTime({ timestamp: frame.start, timezone, date: true })}
            <br />
            {`${formatTime(frame.start)} - ${formatTime(frame.start + frame.range)}`}
          </>
        )
      }
      onConfirm={props.onConfirm}
    >
      {sortParticipants(history, ownerId, localId).map(([id, participant]) => (
        <ContactItem
          key={id}
          contactData={participant.contact}
          topRightAvatarContent={id === ownerId && <Icon name="crown" />}
          centerBottomContent={
            <Timeline
              segments={getSegments(participant.history, frame)}
              getText={({ from, to }) => `${formatTime(from, true)} - ${formatTime(to, true)}`}
            />
          }
        />
      ))}
      {props.after}
    </ConfirmModal>
  )
}

/**
 * The text is made by a callback, so the bar needs to know nothing of time zones or clock formats.
 */
type TimelineProps = { segments: readonly CallSegment[]; getText: (segment: CallSegment) => string }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Timeline({ segments, getText }: TimelineProps) {
  // Places are in per cent of the bar's frame. Somebody who came before the caller has a negative
  // left, such as -10%.
  return (
    <div className={styles.timeline}>
      {segments.map((segment, index) => (
        <Tooltip
          key={index}
          text={getText(segment)}
          className={classNames(styles.segment, segment.inCall && styles.inCall)}
          style={{ left: `${segment.left}%`, width: `${segment.width}%` }}
        />
      ))}
    </div>
  )
}
