import { observer } from 'mobx-react-lite'
import { Avatar } from 'src/components/UI/Avatar/Avatar'
import { getAvatarPerson } from 'src/components/UI/Avatar/avatar-person'
import { Icon, type IconName } from 'src/components/UI/Icon/Icon'
import { Indicator } from 'src/components/UI/Indicator/Indicator'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import type { SessionStore } from 'src/stores/session/session-store'
import styles from './Header.module.css'

function refusalIcon(rejectsCalls: boolean, rejectsMessages: boolean): IconName | null {
  if (rejectsCalls && rejectsMessages) return 'blocked'
  if (rejectsCalls) return 'dialog'
  return rejectsMessages ? 'paperPlane' : null
}

/**
 * The signed-in user: whether the server knows this device, and what the user doesn't accept now. A click writes a
 * message to oneself.
 */
export const OwnAvatar = observer(function OwnAvatar({ session }: { session: SessionStore }) {
  const { cFormattedUserData: user, oRegisteredToSocket, userSettingsStore, chatStore, selectionStore } = session
  if (!user) return null
  const refusal = refusalIcon(userSettingsStore.oRejectCalls, userSettingsStore.oRejectQmails)
  const look = getAvatarPerson(user)
  // The glyph of a company has nothing laid over it: the sign takes its place.
  const isGlyph = !look.imageSrc && !look.lastName
  const notes = chatStore.oSelfUnreadMessages.length
  return (
    <Avatar
      size={24}
      {...look}
      icon={(isGlyph && refusal) || undefined}
      label={getContactFullName(user)}
      forcedOnlineStatus={oRegisteredToSocket}
      overlay={refusal && <Icon name={refusal} size={16} />}
      topRightContent={notes > 0 && <Indicator communication>{notes}</Indicator>}
      onClick={selectionStore.activateSelfMode}
      className={styles.me}
    />
  )
})
