/*
 * Draws one button that starts or stops a sound, with its icon, text and action all picked by
 * `playing`.
 */
import type { ReactNode } from 'react'
import { Icon } from '../../UI/Icon/Icon'
import styles from './AudioVideoSettings.module.css'

type Props = {
  /**
   * Owned by the caller: a click changes nothing here until this value does.
   */
  playing: boolean
  labelPlay: ReactNode
  labelStop: ReactNode
  onPlay: () => void
  onStop: () => void
}

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const PlayButton = ({ playing, labelPlay, labelStop, onPlay, onStop }: Props) => (
  <button type="button" className={styles.tone} onClick={playing ? onStop : onPlay}>
    <Icon name={playing ? 'stopCircled' : 'playCircled'} size={26} />
    <span>{playing ? labelStop : labelPlay}</span>
  </button>
)
