/*
 * Draws a native checkbox or radio button and its styled box inside one label, so a press on the
 * words toggles it too.
 */
import type { InputHTMLAttributes, ReactNode } from 'react'
import { QidoIcon } from './QidoIcon'
import styles from './Tick.module.css'

type Props = InputHTMLAttributes<HTMLInputElement> & {
  type?: 'checkbox' | 'radio'
  /** Some of what it stands for is chosen. */
  isPartial?: boolean
  children?: ReactNode
}

export function Tick({ type = 'checkbox', isPartial = false, children, className, ...input }: Props) {
  return (
    <label className={`${styles.tick} ${className ?? ''}`}>
      <input
        {...input}
        type={type}
        ref={element => {
          // HTML has no attribute for the half-chosen state, so it must be set on the element.
          if (element) element.indeterminate = isPartial
        }}
      />
      <span className={`${styles.box} ${type === 'radio' ? styles.round : ''}`}>
        <QidoIcon name="swift" size={16} />
      </span>
      {children && <span>{children}</span>}
    </label>
  )
}
