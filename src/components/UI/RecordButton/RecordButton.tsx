import { memo, type MouseEvent, type PointerEvent } from 'react'
import { classNames } from '../class-names'
import { Icon } from '../Icon/Icon'
import styles from './RecordButton.module.css'

type Props = {
  /** The name for screen readers. */
  label: string
  active?: boolean
  paused?: boolean
  /** Pauses and goes on, in place of starting and ending. */
  pause?: boolean
  disabled?: boolean
  onClick?: (event: MouseEvent) => void
  onPointerDown?: (event: PointerEvent) => void
  className?: string
}

/** Starts and ends a recording, or pauses it. */
export const RecordButton = memo(function RecordButton(props: Props) {
  const { label, active, paused, pause, className, ...button } = props
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      className={classNames(styles.button, active && styles.active, paused && styles.paused, className)}
      // A finger that stays on it opens no menu.
      onContextMenu={event => event.preventDefault()}
      {...button}
    >
      {pause ? <Icon name="pause" /> : <span className={classNames(styles.disc, (active || paused) && styles.stop)} />}
    </button>
  )
})
