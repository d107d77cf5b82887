/*
 * Shows its content as a link when isLink is given and as a button otherwise, with the same look.
 * A link ignores disabled and onClick.
 */
import type { AnchorHTMLAttributes, ReactNode } from 'react'
import { classNames } from '../class-names'
import styles from './LinkButton.module.css'

type Props = {
  children?: ReactNode
  className?: string
  /** A real link in place of a button. */
  isLink?: Pick<AnchorHTMLAttributes<HTMLAnchorElement>, 'href' | 'target' | 'download'>
  disabled?: boolean
  onClick?: () => void
}

export function LinkButton({ children, className, isLink, disabled, onClick }: Props) {
  const look = classNames(styles.link, className)
  // Even an empty object chooses the link, which without an href leads nowhere and can't be
  // reached by Tab.
  return isLink ? (
    <a className={look} rel="noopener noreferrer" {...isLink}>
      {children}
    </a>
  ) : (
    <button type="button" className={look} disabled={disabled} onClick={() => onClick?.()}>
      {children}
    </button>
  )
}
