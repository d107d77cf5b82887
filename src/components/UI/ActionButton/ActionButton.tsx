import { MenuItem } from '@ariakit/react/menu'
import { type ReactElement, type ReactNode, useId } from 'react'
import { Tick } from '../Checkbox/Tick'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import text from '../theme/text.module.css'
import { hasFocusAround } from '../use-borrowed-focus'
import styles from './ActionButton.module.css'

export type ActionButtonProps = {
  children?: ReactNode
  icon?: IconName | ReactElement
  /** One of several: whether it is the current one. */
  activeIcon?: boolean
  /** What the row switches is on. Such a row leaves the menu open. */
  checked?: boolean | 'mixed'
  /** Can't be chosen now; a text says why. */
  disabled?: boolean | string
  /** The keys that do the same. */
  shortcut?: string
  /** Leaves the menu open. */
  keepsOpen?: boolean
  onClick?: () => void
  className?: string
}

function roleOf({ activeIcon, checked }: ActionButtonProps) {
  if (checked !== undefined) return { role: 'menuitemcheckbox', 'aria-checked': checked }
  return activeIcon === undefined ? {} : { role: 'menuitemradio', 'aria-checked': activeIcon }
}

/** One row of a menu. Choosing it closes the menu. */
export function ActionButton(props: ActionButtonProps) {
  const { children, icon, activeIcon, checked, disabled = false, shortcut, onClick } = props
  const id = useId()
  const reason = typeof disabled === 'string' ? disabled : ''
  const note = (reason || shortcut) && (
    <span id={`${id}-note`} className={styles.note}>
      {reason || shortcut}
    </span>
  )
  const tick = checked !== undefined && (
    <Tick value={checked === true} partial={checked === 'mixed'} className={styles.tick} />
  )
  return (
    <MenuItem
      {...roleOf(props)}
      tabIndex={-1}
      aria-labelledby={id}
      aria-describedby={note ? `${id}-note` : undefined}
      className={classNames(styles.row, activeIcon && styles.chosen, props.className)}
      disabled={Boolean(disabled)}
      accessibleWhenDisabled
      onClick={() => onClick?.()}
      hideOnClick={checked === undefined && !props.keepsOpen}
      // What opened by hovering leaves the focus to whoever writes.
      focusOnHover={({ currentTarget }) => hasFocusAround(currentTarget)}
    >
      {typeof icon === 'string' ? <Icon name={icon} size={20} /> : (icon ?? tick)}
      <span className={styles.text}>
        <span id={id} className={text.cut}>
          {children}
        </span>
        {reason && note}
      </span>
      {!reason && note}
      {icon && tick}
    </MenuItem>
  )
}
