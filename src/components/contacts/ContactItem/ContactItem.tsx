/*
 * Draws one row of a contact list by gathering name, online state, pictures and blocking and
 * handing the pieces to the slots of ListItem. The session is optional; without one the row relies
 * on what the contact itself says. Two actions exist side by side: onClick for the row, and
 * onAvatarClick for the avatar or a resting finger, which both go through one guarded handler.
 * Delivery and Counters fill the lower and the right slot from the contact's statuses.
 */
import { observer } from 'mobx-react-lite'
import { type CSSProperties, type ReactNode, useContext } from 'react'
import { AccountType } from 'src/core/accounts/account-types'
import { formatDateTime, formatDuration } from 'src/core/language/formatters'
import { isGuestId } from 'src/core/accounts/user-id'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { getContactAvatarProps } from '../contact-avatar'
import { usePictured } from '../use-pictured'
import { ConnectionTypeBadge } from '../ConnectionType/ConnectionType'
import { SessionContext } from '../../contexts'
import { ListItem } from '../ListItem/ListItem'
import { Avatar, type AvatarPulsation } from '../../UI/Avatar/Avatar'
import { classNames } from '../../UI/class-names'
import { Icon } from '../../UI/Icon/Icon'
import { formatBadgeCount } from '../../UI/Indicator/format-badge-count'
import { Indicator } from '../../UI/Indicator/Indicator'
import text from '../../UI/theme/text.module.css'
import { useTranslation } from '../../UI/use-translation'
import { useOnlineStatus } from '../use-online-status'
import { useTouchHold } from '../use-touch-hold'
import { CONTACT_ITEM_DEFAULTS, type ContactItemConfig, getDetails, getStatusBadge } from './contact-item'
import styles from './ContactItem.module.css'

type Props = {
  contactData: ShortContact
  config?: ContactItemConfig
  active?: boolean
  /** Ticked, where several can be chosen. */
  checked?: boolean
  /** -1 where arrow keys lead to the row. */
  tabIndex?: number
  /** Before the name. */
  centerTopContent?: ReactNode
  /** In place of the line about the delivery. */
  centerBottomContent?: ReactNode
  /** After the counters. */
  rightContent?: ReactNode
  topRightAvatarContent?: ReactNode
  /** The ring around the avatar. */
  pulsation?: AvatarPulsation
  /**
   * Left out for an offline guest while the list is in multi-selection.
   */
  onClick?: () => void
  /** Also runs when a finger rests on the row. */
  onAvatarClick?: () => void
  onMouseEnter?: () => void
  onMouseLeave?: () => void
  style?: CSSProperties
  className?: string
}

/** Nobody whom the server knows. */
const NEVER_ONLINE = [AccountType.Unknown, AccountType.Email]

/** One person, company or address in a list; for a message's receiver with what is known of the delivery. */
export const ContactItem = observer(function ContactItem(props: Props) {
  const { contactData: contact, active, checked, onClick, onAvatarClick } = props
  // Naming one switch leaves the others at their defaults. A key that is present but undefined
  // still overrides: { showName: undefined } hides the name.
  const config = { ...CONTACT_ITEM_DEFAULTS, ...props.config }
  const t = useTranslation()
  const session = useContext(SessionContext)
  const watches = config.showOnline && !NEVER_ONLINE.includes(contact.accountType)
  // The hook has to run on each render, so a contact that isn't to be watched is expressed by null
  // and not by skipping the call.
  const isOnline = useOnlineStatus(watches ? contact.id : null)
  const pictured = usePictured(contact)
  // Without a session this is undefined !== false and so true; just an explicit false takes the
  // idle dot away.
  const isConnected = session?.oRegisteredToSocket !== false
  // Guests are watched only where showOnline is set. In other lists they count as offline and
  // can't be chosen.
  const isOfflineGuest = isGuestId(contact.id) && !isOnline

  const lastNameIsFirst = session?.userSettingsStore.oLastNameIsFirst
  // A deleted contact keeps its name as long as one of these three is left: with a firstName
  // alone, that name is shown and not the word for deleted.
  const name =
    contact.deleted && !contact.localName && !contact.name && !contact.firstName
      ? t('content.deleted')
      : getContactFullName(contact, false, lastNameIsFirst, config.useOriginalName)

  // The single gate for choosing. When it is undefined, the hold, the click on the avatar and the
  // styles that invite to them all go at once, so a new condition belongs here.
  const select = onAvatarClick && !contact.deleted && !isOfflineGuest ? onAvatarClick : undefined
  // Outside multi-selection the same guest can still be opened by a click on the row.
  const isRefused = config.showCheckmark && isOfflineGuest
  // Who was found in the directory carries no statuses of their own.
  const isBlocked = session?.contactsStore?.oBlocks.has(contact.id) ?? contact.statuses?.blocked
  // An answer from the store wins even when it is false: a contact whose own statuses say blocked,
  // but who isn't in oBlocks, gets no lock. The contact's own word counts just when there is no
  // store. The facts are copied, so the contact passed in stays unchanged.
  const badge = getStatusBadge({ ...contact, statuses: { ...contact.statuses, blocked: isBlocked } }, config)
  // Unticked rows get the icon as well; the extra class tells the two states apart. An offline
  // guest has none, as there is nothing to tick.
  const tick = (config.showCheckmark || onAvatarClick) && !isOfflineGuest && (
    <Icon name="swift" size={18} className={classNames(styles.tick, checked && styles.ticked)} />
  )
  // The handlers from useTouchHold are spread first, so a prop of the same name further down would
  // replace them. Outside multi-selection pressed is undefined and not false, which keeps a plain
  // row apart from one that is merely unticked.
  return (
    <ListItem
      {...useTouchHold(select)}
      label={name}
      active={active}
      pressed={config.showCheckmark ? Boolean(checked) : undefined}
      tabIndex={props.tabIndex}
      onClick={isRefused ? undefined : onClick}
      onMouseEnter={props.onMouseEnter}
      onMouseLeave={props.onMouseLeave}
      style={props.style}
      className={classNames(
        styles.item,
        config.showCheckmark && styles.choosing,
        isRefused && styles.refused,
        select && styles.holdable,
        props.className,
      )}
      leftContent={
        config.showAvatar && (
          <div
            className={classNames(styles.avatar, select && styles.selectable)}
            onClick={
              onAvatarClick &&
              (event => {
                // Stops the click even when select is undefined, so that a tap on the avatar of a
                // deleted contact doesn't open the row instead. Without onAvatarClick there is no
                // handler here, and the click reaches the row.
                event.stopPropagation()
                select?.()
              })
            }
          >
            <Avatar
              size={52}
              pulsation={props.pulsation}
              {...getContactAvatarProps(pictured, config.useOriginalName)}
              forcedOnlineStatus={isOnline}
              idleStatus={config.showIdle && isConnected && contact.id !== session?.userId && contact.pushAvailable}
              topLeftContent={tick}
              topRightContent={props.topRightAvatarContent}
              bottomLeftContent={badge && <Icon name={badge.icon} size={18} className={styles[badge.look]} />}
            />
          </div>
        )
      }
      centerTopContent={
        (config.showName || props.centerTopContent) && (
          <div className={styles.top}>
            {props.centerTopContent}
            {config.showName && <span className={classNames(styles.name, text.cut)}>{name}</span>}
          </div>
        )
      }
      centerMiddleContent={
        config.showDetails && <div className={classNames(styles.details, text.cut)}>{getDetails(contact, t)}</div>
      }
      centerBottomContent={props.centerBottomContent ?? <Delivery contact={contact} config={config} />}
      rightContent={<Counters contact={contact} showUnread={config.showUnreadCounter} after={props.rightContent} />}
    />
  )
})

/** When a message reached this receiver, how, and how long it took. */
const Delivery = observer(function Delivery({ contact, config }: { contact: ShortContact; config: ContactItemConfig }) {
  // May be undefined outside a session; the time is then written with a 24-hour clock and no
  // timezone is passed on.
  const settings = useContext(SessionContext)?.userSettingsStore
  const { deliverTime, duration, connectionType } = contact.statuses ?? {}
  // Each is a value only if it is both asked for and known. A 0 counts as unknown, and the
  // Boolean() calls below keep React from printing it as text.
  const time = config.showDeliverTime && deliverTime
  const took = config.showDeliverDuration && duration
  // A connection type alone doesn't bring up the line. Once the line is there, its badge depends
  // on the switch for the duration and not on a known duration, so it can stand beside the time
  // alone.
  if (!time && !took) return null
  return (
    <div className={styles.delivery}>
      {Boolean(time) && (
        <time>
          {formatDateTime({
            timestamp: deliverTime!,
            timezone: settings?.oTimezone,
            use24Hours: settings?.oUse24HourTime ?? true,
            date: true,
            time: true,
            seconds: true,
          })}
        </time>
      )}
      {config.showDeliverDuration && config.showConnectionType && connectionType && (
        <ConnectionTypeBadge type={connectionType} noText />
      )}
      {Boolean(took) && formatDuration(duration!)}
    </div>
  )
})

type CountersProps = { contact: ShortContact; showUnread?: boolean; after?: ReactNode }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
function Counters({ contact, showUnread, after }: CountersProps) {
  const { participationRequestsCount, unreadCount, companyCandidate } = contact.statuses ?? {}
  // With 2 requests and 5 unread messages this is [2, 5], without showUnread [2], and with 0
  // requests [5]. Requests need no switch, so they appear in lists that show no unread messages.
  const counts = [participationRequestsCount, showUnread && unreadCount].filter(count => Boolean(count)) as number[]
  return (
    <>
      {/* Where counters may appear, what follows keeps its place. */}
      {(showUnread || counts.length > 0 || companyCandidate) && (
        <div className={styles.counters}>
          {counts.map((count, index) => (
            <Indicator key={index} communication>
              {formatBadgeCount(count)}
            </Indicator>
          ))}
          {companyCandidate && (
            <Indicator communication>
              <Icon name="exclamationMark" size={12} />
            </Indicator>
          )}
        </div>
      )}
      {after}
    </>
  )
}
