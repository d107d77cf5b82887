/*
 * Draws the avatar of the message's author, with the full name as its tooltip. The name follows
 * the user's setting for the order of first and last name. Without details, or without a sender in
 * them, nothing is drawn.
 */
import { observer } from 'mobx-react-lite'
import { getContactAvatarProps } from 'src/components/contacts/contact-avatar'
import { useMessage, useSession } from 'src/components/contexts'
import { Avatar } from 'src/components/UI/Avatar/Avatar'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { getContactFullName } from 'src/stores/contacts/contact-names'

/** Who wrote the message; nothing to do with the sender of a delivery. */
export const MessageSender = observer(function MessageSender() {
  const sender = useMessage().oDetails?.sender
  const { oLastNameIsFirst } = useSession().userSettingsStore
  if (!sender) return null
  return (
    <Tooltip text={getContactFullName(sender, false, oLastNameIsFirst)}>
      <Avatar size={24} {...getContactAvatarProps(sender)} />
    </Tooltip>
  )
})
