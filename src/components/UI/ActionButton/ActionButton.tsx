import type { ReactNode } from 'react'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import text from '../theme/text.module.css'
import styles from './ActionButton.module.css'

type Props = {
  children?: ReactNode
  icon?: IconName
  /** What the action switches is on. */
  activeIcon?: boolean
  disabled?: boolean
  onClick?: () => void
  className?: string
}

/** One row of a popup with actions. */
export function ActionButton({ children, icon, activeIcon, disabled, onClick, className }: Props) {
  return (
    <button
      type="button"
      disabled={disabled}
      className={classNames(styles.row, activeIcon && styles.active, className)}
      onClick={() => onClick?.()}
    >
      {icon && <Icon name={icon} size={20} />}
      <span className={text.cut}>{children}</span>
    </button>
  )
}
