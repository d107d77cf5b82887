/*
 * Shows a button for each signed-in account, with its unread count, and a button to add another. A
 * click makes that account the active one in `sessionsStore`, and the observer then renders the
 * new name and connection state. The state block is built once and placed by the number of
 * accounts: inside the row for a single one, below the row for several.
 */
import { observer } from 'mobx-react-lite'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import type { SessionStore } from 'src/stores/session/session-store'
import { useRoot } from '../../contexts'
import { Avatar } from '../../UI/Avatar/Avatar'
import { getAvatarPerson } from '../../UI/Avatar/avatar-person'
import { Button } from '../../UI/Button/Button'
import { classNames } from '../../UI/class-names'
import { Indicator } from '../../UI/Indicator/Indicator'
import { formatBadgeCount } from '../../UI/Indicator/format-badge-count'
import text from '../../UI/theme/text.module.css'
import { useTranslation } from '../../UI/use-translation'
import styles from './Sessions.module.css'

/** The signed-in accounts, the name of the active one and whether it is connected. */
export const Sessions = observer(function Sessions() {
  const t = useTranslation()
  const { sessionsStore, openAuth, leaveAuth, closeMainMenu } = useRoot()
  // `setActiveSessionId` is called without its store in front, so it has to work detached from it.
  const { oSessions, cActiveSession, cHasSingleSession, setActiveSessionId } = sessionsStore
  // Without an account the add button is gone as well; signing in then goes through the menu's
  // login entry.
  if (!oSessions.size) return null
  // The spread makes an array that can be sorted without touching the store. Ordering by login
  // time keeps the buttons in place when another account becomes active.
  const sessions = [...oSessions.values()].sort((a, b) => a.loginTime - b.loginTime)
  // The name is empty as long as a session has no user data.
  const nameOf = ({ cFormattedUserData: user }: SessionStore) => (user ? getContactFullName(user) : '')
  const addAccount = () => {
    openAuth()
    closeMainMenu()
  }
  const state = cActiveSession && (
    <div className={styles.state}>
      <span className={text.cut}>{nameOf(cActiveSession)}</span>
      <span className={text.note} role="status">
        {t(
          cActiveSession.oRegisteredToSocket
            ? 'content.descriptions.connected'
            : 'content.descriptions.restoring_socket_connection',
        )}
      </span>
    </div>
  )
  return (
    <>
      <div className={styles.sessions}>
        {sessions.map(session => {
          const { userId, cFormattedUserData: user, chatStore } = session
          // The comparison with 0 further down matters: a bare `unread &&` would render the digit
          // 0.
          const unread = chatStore.oUnreadMessages.length
          const isActive = session === cActiveSession
          return (
            <button
              key={userId}
              type="button"
              aria-label={nameOf(session)}
              aria-pressed={isActive}
              className={classNames(styles.session, isActive && styles.active)}
              onClick={() => {
                // Only a switch to another account leaves the sign-in view; a click on the active
                // one doesn't call `leaveAuth`.
                if (!isActive) leaveAuth()
                setActiveSessionId(userId)
              }}
            >
              <Avatar
                size={36}
                {...getAvatarPerson(user)}
                topRightContent={unread > 0 && <Indicator communication>{formatBadgeCount(unread)}</Indicator>}
              />
            </button>
          )
        })}
        {cHasSingleSession && state}
        <Button icon="plus" tooltipText={t('buttons.add_account')} className={styles.add} onClick={addAccount} />
      </div>
      {!cHasSingleSession && state}
    </>
  )
})
