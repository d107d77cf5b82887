import { type ReactNode, useId } from 'react'
import styles from './ActionGroup.module.css'

type Props = { title?: ReactNode; children: ReactNode }

/** Rows of a menu that belong together; a line parts them from the others. */
export function ActionGroup({ title, children }: Props) {
  const id = useId()
  return (
    <div role="group" aria-labelledby={title ? id : undefined} className={styles.group}>
      {title && (
        <div id={id} className={styles.title}>
          {title}
        </div>
      )}
      {children}
    </div>
  )
}
