import type { ReactNode } from 'react'
import { classNames } from 'src/components/UI/class-names'
import styles from './PanelContent.module.css'

type Props = {
  className?: string
  /** Stacks the children from top to bottom. */
  useColumn?: boolean
  children?: ReactNode
}

/** The scrolling area of a panel, below its head. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function PanelContent({ className, useColumn, children }: Props) {
  return (
    <div className={classNames(styles.content, className)}>
      {useColumn ? <div className={styles.column}>{children}</div> : children}
    </div>
  )
}
