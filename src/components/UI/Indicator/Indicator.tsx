import type { KeyboardEvent, ReactNode } from 'react'
import { classNames } from '../class-names'
import { hasContent } from '../has-content'
import styles from './Indicator.module.css'

type Props = {
  /** The count or a glyph; without it a dot. */
  children?: ReactNode
  /** Something waits for the user: red in place of grey. */
  communication?: boolean
  /** Asks for a glance: a call is held. */
  blinking?: boolean
  onClick?: () => void
  /** The name for screen readers, where it can be pressed and holds no text. */
  label?: string
  className?: string
}

/** The small counter on buttons, avatars and rows. */
export function Indicator({ children, communication, blinking, onClick, label, className }: Props) {
  const look = classNames(
    styles.indicator,
    communication && styles.communication,
    blinking && styles.blinking,
    !hasContent(children) && styles.dot,
    className,
  )
  if (!onClick) return <span className={look}>{children}</span>
  const press = (event: { stopPropagation(): void; preventDefault(): void }) => {
    event.stopPropagation()
    event.preventDefault()
    onClick()
  }
  // It often stands inside a button, which can't hold another one.
  return (
    <span
      role="button"
      aria-label={label}
      tabIndex={0}
      className={look}
      onClick={press}
      onKeyDown={(event: KeyboardEvent) => (event.key === 'Enter' || event.key === ' ') && press(event)}
    >
      {children}
    </span>
  )
}
