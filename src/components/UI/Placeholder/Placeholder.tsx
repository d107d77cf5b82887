import { memo, type ReactNode } from 'react'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import styles from './Placeholder.module.css'

type Props = {
  icon: IconName
  title?: string
  description?: string
  /** After the description: a file's name, a button. */
  after?: ReactNode
  /** At least as high as the container, so that it stands in the middle of an empty panel. */
  fullHeight?: boolean
  /** Top margin in pixels. */
  offset?: number
  className?: string
}

/** What stands where there is nothing to list. */
export const Placeholder = memo(({ icon, title, description, after, fullHeight, offset, className }: Props) => (
  <div
    className={classNames(styles.placeholder, fullHeight && styles.fullHeight, className)}
    style={offset ? { marginTop: offset } : undefined}
  >
    <Icon name={icon} size={80} className={styles.glyph} />
    {title && <b className={styles.title}>{title}</b>}
    {description && <span>{description}</span>}
    {after}
  </div>
))
