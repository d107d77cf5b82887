/*
 * The whole row is one button: an optional label, the glyphs with the active ones marked, and what
 * the caller puts at the end. It keeps no state, so a press changes nothing until new items come
 * in.
 */
import type { ReactNode } from 'react'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import styles from './IconsList.module.css'

type Props = {
  label?: string
  /**
   * The icon serves as the React key, so each glyph may stand in a row only once.
   */
  items: readonly { icon: IconName; active?: boolean }[]
  /** At the row's right end. */
  right?: ReactNode
  /**
   * Called without the click event. Left out, the row can still be focused and pressed, to no
   * effect.
   */
  onClick?: () => void
  className?: string
  iconsContainerClassName?: string
}

/** A row that shows a choice as glyphs, and opens it. */
export function IconsList({ label, items, right, onClick, className, iconsContainerClassName }: Props) {
  return (
    <button type="button" className={classNames(styles.row, className)} onClick={() => onClick?.()}>
      {label && <span className={styles.label}>{label}</span>}
      <span className={classNames(styles.icons, iconsContainerClassName)}>
        {items.map(({ icon, active }) => (
          <span key={icon} className={classNames(styles.icon, active && styles.active)}>
            <Icon name={icon} size={20} />
          </span>
        ))}
      </span>
      {right}
    </button>
  )
}
