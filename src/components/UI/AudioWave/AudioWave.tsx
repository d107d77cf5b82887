import { memo, useState } from 'react'
import { classNames } from '../class-names'
import { useAudioLevel } from '../use-audio-level'
import styles from './AudioWave.module.css'

const INTERVAL_MS = 300
const LEVELS = 3
const REST_PX = 4
/** Pixels for each level. */
const BARS = [8, 9, 10, 11, 12, 13, 13, 12, 9, 11, 13, 7, 9, 6, 7, 10, 12, 11, 9, 7]

type Props = {
  stream: MediaStream
  /** It is being recorded. */
  active?: boolean
}

/** Moves with the loudness of a stream. */
export const AudioWave = memo(function AudioWave({ stream, active }: Props) {
  const [level, setLevel] = useState(0)
  useAudioLevel({ levelsAmount: LEVELS, mediaStream: stream, audioEnabled: true }, INTERVAL_MS, setLevel)
  return (
    <div aria-hidden="true" className={classNames(styles.wave, active && styles.active)}>
      {BARS.map((height, i) => (
        // oxlint-disable-next-line react/no-array-index-key -- they never change places
        <i key={i} style={{ height: Math.max(level * height, REST_PX) }} />
      ))}
    </div>
  )
})
