/*
 * Draws one receiver as a small avatar with a tooltip. A receiver that is a string is an e-mail
 * address and gets a general icon and the address itself as its text; a contact gets its own
 * avatar and its full name.
 */
import { observer } from 'mobx-react-lite'
import { getContactAvatarProps } from 'src/components/contacts/contact-avatar'
import { useSession } from 'src/components/contexts'
import { Avatar } from 'src/components/UI/Avatar/Avatar'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import type { Receiver } from '../receivers'

export const MessageReceiver = observer(function MessageReceiver({ receiver }: { receiver: Receiver }) {
  const { oLastNameIsFirst } = useSession().userSettingsStore
  const isAddress = typeof receiver === 'string'
  return (
    <Tooltip text={isAddress ? receiver : getContactFullName(receiver, false, oLastNameIsFirst)}>
      <Avatar size={20} {...(isAddress ? { icon: 'at' } : getContactAvatarProps(receiver))} />
    </Tooltip>
  )
})
