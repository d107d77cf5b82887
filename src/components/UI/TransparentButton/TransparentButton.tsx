/*
 * A button with a style of its own and two click handlers. Its type is `button` by default, so
 * that it doesn't submit a form around it.
 */
import type { MouseEvent, ReactNode } from 'react'
import { classNames } from '../class-names'
import styles from './TransparentButton.module.css'

type Props = {
  children?: ReactNode
  type?: 'button' | 'submit'
  disabled?: boolean
  /** The name for screen readers, where the children hold no text. */
  label?: string
  className?: string
  onClickEvent?: (event: MouseEvent<HTMLButtonElement>) => void
  onClick?: () => void
}

export function TransparentButton({ children, type = 'button', disabled, label, className, ...on }: Props) {
  return (
    <button
      type={type}
      disabled={disabled}
      aria-label={label}
      className={classNames(styles.button, className)}
      onClick={event => {
        // Comes first, with the event; `onClick` follows without arguments, even if the default
        // was prevented.
        on.onClickEvent?.(event)
        on.onClick?.()
      }}
    >
      {children}
    </button>
  )
}
