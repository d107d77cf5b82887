import { observer } from 'mobx-react-lite'
import type { CSSProperties, PointerEvent } from 'react'
import { useTranslation } from 'src/components/UI/use-translation'
import styles from './DicomRuler.module.css'

type Props = {
  index: number
  count: number
  /** The first and the last image that can be seen at once. */
  loaded: readonly [number, number]
  onMove: (index: number) => unknown
}

const toPercent = (part: number) => `${part * 100}%`

/** Goes through a series by drag; a short line stands for ten images, a long one for fifty. */
export const DicomRuler = observer(function DicomRuler({ index, count, loaded, onMove }: Props) {
  const t = useTranslation()
  const move = ({ currentTarget, clientY, pointerId }: PointerEvent) => {
    if (!currentTarget.hasPointerCapture(pointerId)) return
    const { top, height } = currentTarget.getBoundingClientRect()
    onMove(Math.round(((clientY - top) / height) * (count - 1)))
  }
  return (
    <div
      className={styles.ruler}
      style={
        {
          '--tens': count / 10,
          '--at': index / (count - 1),
          '--from': toPercent(loaded[0] / count),
          '--to': toPercent((loaded[1] + 1) / count),
        } as CSSProperties
      }
      role="slider"
      aria-orientation="vertical"
      aria-label={t('content.labels.image_position')}
      aria-valuemin={1}
      aria-valuemax={count}
      aria-valuenow={index + 1}
      onPointerDown={event => {
        event.currentTarget.setPointerCapture(event.pointerId)
        move(event)
      }}
      onPointerMove={move}
    >
      <i />
    </div>
  )
})
