/*
 * Shows one contact as a compact tag: an avatar, a name that may be cut off and, where the caller
 * wants them, an opener and a remove button. The online state has two sources, a value forced by
 * the caller and the watch that useOnlineStatus keeps; together they decide the avatar's mark and
 * the offline look. The written name comes from useShortName and may grow longer once its lookup
 * has answered.
 */
import { labelled } from 'src/core/language/i18n'
import type { KeyboardEvent, Ref } from 'react'
import { AccountType } from 'src/core/accounts/account-types'
import type { ShortContact } from 'src/storage/records'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { getContactAvatarProps } from '../contact-avatar'
import { usePictured } from '../use-pictured'
import { Avatar } from '../../UI/Avatar/Avatar'
import { classNames } from '../../UI/class-names'
import { IconButton } from '../../UI/IconButton/IconButton'
import text from '../../UI/theme/text.module.css'
import { useTranslation } from '../../UI/use-translation'
import { useOnlineStatus } from '../use-online-status'
import { useShortName } from './use-short-name'
import styles from './UserTag.module.css'

type Props = {
  userData: ShortContact
  lastNameIsFirst?: boolean
  /** Watches whether the person is online. */
  showStatus?: boolean
  /**
   * Three states: true shows the person online, false gives the offline look and no mark on the
   * avatar, undefined leaves the answer to `showStatus`.
   */
  forcedIsOnline?: boolean
  /** Grows in, to ask for a glance. */
  blinkOnRender?: boolean
  onRemoveClick?: () => void
  /** The tag opens something, a menu for instance. */
  onOpen?: () => void
  isOpen?: boolean
  /** What can be pressed of it. */
  openerRef?: Ref<HTMLSpanElement>
  className?: string
}

/** Somebody that a message goes to. */
// oxlint-disable-next-line mobx/missing-observer -- the hook tells of changes
export function UserTag(props: Props) {
  const { userData: user, showStatus, forcedIsOnline, onRemoveClick, onOpen } = props
  const t = useTranslation()
  const isEmail = user.accountType === AccountType.Email
  // A null id watches nobody, so the hook can run in each render while emails and tags without
  // `showStatus` ask nothing.
  const isWatchedOnline = useOnlineStatus(showStatus && !isEmail ? user.id : null)
  const isOnline = forcedIsOnline || isWatchedOnline
  // Someone who is away but has `pushAvailable` does not look offline: the avatar shows them as
  // idle instead.
  const isOffline = forcedIsOnline === false || (showStatus && !isOnline && !user.pushAvailable && !isEmail)
  const isKnown = forcedIsOnline !== false // without a connection nobody is
  // For the avatar only. It can be a new object in each render, and useShortName, which has its
  // user among the effect's dependencies, would then repeat its lookup each time.
  const pictured = usePictured(user)
  const name = useShortName(user, props.lastNameIsFirst)
  return (
    <span
      className={classNames(
        styles.tag,
        isOffline && styles.offline,
        props.blinkOnRender && styles.growing,
        props.className,
      )}
    >
      {/* Not a button element: those can't be dragged. */}
      <span
        ref={props.openerRef}
        className={styles.person}
        {...(onOpen && {
          role: 'button',
          tabIndex: 0,
          'aria-haspopup': true,
          'aria-expanded': props.isOpen,
          onClick: onOpen,
          onKeyDown: (event: KeyboardEvent) => {
            if (event.key !== 'Enter' && event.key !== ' ') return
            // Space would otherwise scroll the page.
            event.preventDefault()
            onOpen()
          },
        })}
      >
        <Avatar
          size={22}
          {...getContactAvatarProps(pictured)}
          forcedOnlineStatus={isOnline && isKnown}
          idleStatus={showStatus && isKnown && !isOnline && !isEmail && user.pushAvailable}
        />
        <span className={text.cut} title={getContactFullName(user, false, props.lastNameIsFirst)}>
          {name}
        </span>
      </span>
      {onRemoveClick && (
        <IconButton
          icon="times"
          iconSize={16}
          faint
          label={labelled(t('buttons.delete'), name)}
          className={styles.remove}
          onClickEvent={event => {
            event.stopPropagation()
            onRemoveClick()
          }}
        />
      )}
    </span>
  )
}
