/*
 * Shows a person's avatar beside the name, with room for more below it. The avatar is drawn from
 * `contactData`, but the name isn't derived from it: the caller passes `fullName` ready to show,
 * and must keep both about the same person.
 */
import type { ReactNode } from 'react'
import { Avatar } from '../Avatar/Avatar'
import { type AvatarPerson, getAvatarPerson } from '../Avatar/avatar-person'
import { classNames } from '../class-names'
import text from '../theme/text.module.css'
import styles from './UserPanel.module.css'

type Props = {
  contactData: AvatarPerson
  /** The contact's full name, in the user's order. */
  fullName: string
  /** Under the name. */
  children?: ReactNode
  className?: string
}

export function UserPanel({ contactData, fullName, children, className }: Props) {
  return (
    <div className={classNames(styles.panel, className)}>
      <Avatar size={28} {...getAvatarPerson(contactData)} />
      <div className={styles.text}>
        <div className={classNames(styles.name, text.cut)}>{fullName}</div>
        {children}
      </div>
    </div>
  )
}
