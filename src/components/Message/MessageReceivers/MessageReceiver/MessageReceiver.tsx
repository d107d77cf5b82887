/*
 * Shows one receiver of a message as a small avatar whose tooltip tells the full name or address.
 */
import { getContactAvatarProps } from 'src/components/Avatar/contact-avatar'
import { Avatar } from 'src/components/UI/Avatar/Avatar'
import { Tooltip } from 'src/components/UI/Tooltip/Tooltip'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import type { Receiver } from '../receivers'

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function MessageReceiver({ receiver }: { receiver: Receiver }) {
  // A string is an address without a contact: it is its own tooltip and gets an icon. Being a
  // const, the test narrows `receiver` in both places below.
  const isAddress = typeof receiver === 'string'
  return (
    <Tooltip text={isAddress ? receiver : getContactFullName(receiver)}>
      <Avatar size={20} {...(isAddress ? { icon: 'at' } : getContactAvatarProps(receiver))} />
    </Tooltip>
  )
}
