import type { ReactNode } from 'react'
import { Avatar, type AvatarProps } from '../Avatar/Avatar'
import { classNames } from '../class-names'
import text from '../theme/text.module.css'
import styles from './UserPanel.module.css'

type Props = {
  contactData: Pick<AvatarProps, 'firstName' | 'accountType' | 'gender'> & {
    name?: string | null
    avatar?: string | null
  }
  /** The contact's full name, in the user's order. */
  fullName: string
  /** Under the name. */
  children?: ReactNode
  className?: string
}

export function UserPanel({ contactData, fullName, children, className }: Props) {
  const { firstName, name, avatar, accountType, gender } = contactData
  return (
    <div className={classNames(styles.panel, className)}>
      <Avatar
        size={28}
        firstName={firstName}
        lastName={name}
        imageSrc={avatar}
        accountType={accountType}
        gender={gender}
      />
      <div className={styles.text}>
        <div className={classNames(styles.name, text.cut)}>{fullName}</div>
        {children}
      </div>
    </div>
  )
}
