import type { ReactNode } from 'react'
import { classNames } from '../../UI/class-names'
import { Icon } from '../../UI/Icon/Icon'
import { Tooltip } from '../../UI/Tooltip/Tooltip'
import styles from './pages.module.css'

type Props = {
  /** The first title of a page: no space above it. */
  first?: boolean
  /** A smaller title below another one. */
  secondary?: boolean
  /** Explains the section, at the right end of the line. */
  description?: string
  className?: string
  children: ReactNode
}

/** Heads a section of a settings page. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function Title({ first, secondary, description, className, children }: Props) {
  return (
    <h3 className={classNames(styles.title, first && styles.first, secondary && styles.secondary, className)}>
      {children}
      {description && (
        <Tooltip text={description} className={styles.description}>
          <button type="button" aria-label={description}>
            <Icon name="information" size={20} />
          </button>
        </Tooltip>
      )}
    </h3>
  )
}
