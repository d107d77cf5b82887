import { useRef } from 'react'
import { classNames } from '../UI/class-names'
import { Button } from '../UI/Button/Button'
import { Icon } from '../UI/Icon/Icon'
import { useAudioLevel } from '../UI/use-audio-level'
import { useTranslation } from '../UI/use-translation'
import styles from './VolumeMeter.module.css'

const VOLUME_METER_LEVELS = 100
const INTERVAL_MS = 100

type Props = {
  tooltipText?: string
  /** Off: the glyph is crossed out, and nothing is measured. */
  audioEnabled: boolean
  mediaStream?: MediaStream | null
  className?: string
  onClick?: () => void
}

/** A microphone beside a column that fills with the loudness of a stream. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function VolumeMeter({ tooltipText, audioEnabled, mediaStream, className, onClick }: Props) {
  const t = useTranslation()
  const column = useRef<HTMLElement>(null)
  useAudioLevel({ levelsAmount: VOLUME_METER_LEVELS, mediaStream, audioEnabled }, INTERVAL_MS, level => {
    // Straight into the element: ten times a second nothing is rendered.
    column.current?.style.setProperty('--level', `${level}%`)
  })
  return (
    <span className={classNames(styles.meter, !audioEnabled && styles.off, className)}>
      {onClick ? (
        <Button icon="micro" tooltipText={tooltipText} onClick={onClick} />
      ) : (
        <span
          role="img"
          aria-label={t(audioEnabled ? 'content.labels.microphone_is_on' : 'content.labels.microphone_is_off')}
          className={styles.glyph}
        >
          <Icon name="micro" />
        </span>
      )}
      {audioEnabled && <i ref={column} className={styles.column} />}
    </span>
  )
}
