import type { ReactNode } from 'react'
import { classNames } from '../class-names'
import styles from './Label.module.css'

type LabelProps = { children?: ReactNode; htmlFor?: string; className?: string }

/** The quiet text that names a value or a group. */
export function Label({ children, htmlFor, className }: LabelProps) {
  const look = classNames(styles.label, className)
  return htmlFor ? (
    <label htmlFor={htmlFor} className={look}>
      {children}
    </label>
  ) : (
    <span className={look}>{children}</span>
  )
}

export const Separator = ({ className }: { className?: string }) => (
  <hr className={classNames(styles.separator, className)} />
)

type RowProps = { label?: ReactNode; htmlFor?: string; children?: ReactNode; className?: string }

/** One setting: its label at the left, its control at the right, below each other where the room is narrow. */
export function InputRow({ label, htmlFor, children, className }: RowProps) {
  return (
    <div className={classNames(styles.row, className)}>
      <label htmlFor={htmlFor} className={styles.rowLabel}>
        {label}
      </label>
      <div className={styles.control}>{children}</div>
    </div>
  )
}
