/*
 * Lays out participants in a dialog, with one section for each list that has somebody in it, an
 * optional sender on top and optional content below. The caller hands in the lists and, through a
 * render function, what stands at the right end of each row, so the same dialog serves for looking
 * and for editing. When and how large a message is gets written under the sender, by a small
 * component of its own.
 */
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { describeFileSize } from 'src/core/media/file-size'
import { formatDateTime } from 'src/core/language/formatters'
import { ListType } from 'src/core/records/record-enums'
import type { TimeZone } from 'src/core/time/time-zones'
import type { MessageRecord, ShortContact } from 'src/storage/records'
import { getAddressee, LIST_TYPE_CONFIG, LIST_TYPES, type Participant } from 'src/stores/selection/participants'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { classNames } from '../../UI/class-names'
import { Icon } from '../../UI/Icon/Icon'
import { useTranslation } from '../../UI/use-translation'
import { ContactItem } from '../ContactItem/ContactItem'
import type { ContactItemConfig } from '../ContactItem/contact-item'
import styles from './ListsModal.module.css'

/**
 * Only the title, the lists and the confirmation are needed; whatever else is left out simply
 * isn't drawn.
 */
type Props = {
  title: string
  /**
   * A list may be missing or empty: both leave out its section, heading included.
   */
  lists: Partial<Record<ListType, readonly Participant[]>>
  onConfirm: () => void
  /** Who the message is from. */
  titleParticipant?: ShortContact
  /**
   * Written beneath titleParticipant, so it has no effect without one.
   */
  message?: Pick<MessageRecord, 'createdAt' | 'eSize'>
  timezone?: TimeZone
  use24HourTime?: boolean
  /** Highlighted. */
  activeIds?: readonly string[]
  /**
   * Applies to the rows of the lists, not to the sender's row.
   */
  config?: ContactItemConfig
  /**
   * Runs for each participant in the lists, but not for the sender.
   */
  renderActions?: (participant: Participant) => ReactNode
  after?: ReactNode
}

/** Participants, list by list: of the message being written, or of one that is stored. */
export const ListsModal = observer(function ListsModal(props: Props) {
  const { lists, titleParticipant, activeIds, renderActions } = props
  const t = useTranslation()
  return (
    <ConfirmModal title={props.title} noSidePaddings onConfirm={props.onConfirm}>
      {titleParticipant && (
        <ContactItem
          contactData={titleParticipant}
          active={activeIds?.includes(titleParticipant.id)}
          centerBottomContent={props.message && <MessageFacts {...props} message={props.message} />}
        />
      )}
      {LIST_TYPES.filter(type => lists[type]?.length).map(type => (
        <section key={type}>
          <h3 className={styles.heading}>
            <Icon
              name={LIST_TYPE_CONFIG[type].icon}
              size={20}
              className={classNames(styles.icon, type !== ListType.To && styles.dimmed)}
            />
            {t(LIST_TYPE_CONFIG[type].label)}
          </h3>
          {lists[type]?.map(participant => (
            <ContactItem
              key={participant.id}
              contactData={getAddressee(participant)}
              config={props.config}
              active={activeIds?.includes(participant.id)}
              rightContent={renderActions?.(participant)}
            />
          ))}
        </section>
      ))}
      {props.after}
    </ConfirmModal>
  )
})

/**
 * The message can't be undefined here, because the dialog renders these facts only after checking
 * that there is one.
 */
type FactsProps = Pick<Props, 'timezone' | 'use24HourTime'> & { message: NonNullable<Props['message']> }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function MessageFacts({ message, timezone, use24HourTime = true }: FactsProps) {
  useTranslation() // sizes are written as the language has them
  // A size of 0 is treated like a missing one: the date then stands alone.
  const size = message.eSize ? describeFileSize(message.eSize) : null
  return (
    <div className={styles.facts}>
      <time>
        {formatDateTime({
          timestamp: message.createdAt,
          timezone,
          use24Hours: use24HourTime,
          date: true,
          time: true,
          seconds: true,
        })}
      </time>
      {size && <span>{size}</span>}
    </div>
  )
}
