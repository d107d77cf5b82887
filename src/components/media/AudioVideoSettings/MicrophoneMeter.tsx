/*
 * Shows the loudness of a stream as a row of marks: useAudioLevel reports a level through
 * setLevel, and the marks with an index below it are lit.
 */
import { useState } from 'react'
import { classNames } from '../../UI/class-names'
import { useAudioLevel } from '../../UI/use-audio-level'
import { useTranslation } from '../../UI/use-translation'
import styles from './AudioVideoSettings.module.css'

const INTERVAL_MS = 300

type Props = { levelsAmount?: number; mediaStream?: MediaStream | null }

/** A ruler whose marks light up with the loudness. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function MicrophoneMeter({ levelsAmount = 12, mediaStream }: Props) {
  const t = useTranslation()
  const [level, setLevel] = useState(0)
  // The level is counted in marks, since it is compared with their indexes: at level 5 of 12,
  // marks 0 to 4 are lit and the meter's aria-valuenow is 5.
  useAudioLevel({ levelsAmount, mediaStream, audioEnabled: true }, INTERVAL_MS, setLevel)
  return (
    <div
      role="meter"
      aria-label={t('content.labels.microphone_level')}
      aria-valuemin={0}
      aria-valuemax={levelsAmount}
      aria-valuenow={level}
      className={styles.level}
    >
      {Array.from({ length: levelsAmount }, (_, mark) => (
        <i key={mark} className={classNames(mark < level && styles.lit)} />
      ))}
    </div>
  )
}
