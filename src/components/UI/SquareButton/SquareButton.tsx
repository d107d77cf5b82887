/*
 * Draws a toggle as a coloured or outlined square, with an optional icon on a disc. The pressed
 * state belongs to the parent: a click only reports, and `selected` sets both the look and
 * `aria-pressed`.
 */
import type { ThemeColor } from 'src/core/theme/appearance'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import styles from './SquareButton.module.css'

type Props = {
  /** Without a colour the square is an outline: the place for an own one. */
  color?: ThemeColor
  /**
   * Left undefined, `aria-pressed` is omitted and the button is announced as an ordinary one.
   */
  selected?: boolean
  icon?: IconName
  /** The name for screen readers. */
  label?: string
  onClick?: () => void
}

export function SquareButton({ color, selected, icon, label, onClick }: Props) {
  return (
    <button
      type="button"
      aria-label={label}
      aria-pressed={selected}
      className={classNames(styles.button, selected && styles.selected)}
      onClick={() => onClick?.()}
    >
      <span
        className={classNames(styles.square, !color && styles.outline)}
        style={color && { background: `hsl(${color.hue}, ${color.saturation}%, 39%)` }}
      >
        {icon && (
          <span className={styles.disc}>
            <Icon name={icon} size={20} />
          </span>
        )}
      </span>
    </button>
  )
}
