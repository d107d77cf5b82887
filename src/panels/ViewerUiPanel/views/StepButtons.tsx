/*
 * Two buttons that step through the images of a viewport, one at a time when pressed and faster
 * the longer they are held. The long press hook tells when to step, while an interval in each
 * button repeats the step until the press ends or the button goes away.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { Button } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import { useLongPress } from 'src/components/UI/use-long-press'
import { useTranslation } from 'src/components/UI/use-translation'
import type { CsRendererViewportStore } from 'src/stores/viewer/images/cs-renderer-viewport-store'
import film from '../film.module.css'
import styles from './StepButtons.module.css'

const REPEAT_MS = 200
/** A held button goes faster with each second. */
const STEPS = [5, 10, 25, 50, 100]

type Props = { viewport: CsRendererViewportStore }

/** Go through a series with a thumb. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const StepButtons = ({ viewport }: Props) => (
  <div className={classNames(styles.steps, film.onFilm)}>
    <StepButton viewport={viewport} direction={-1} />
    <StepButton viewport={viewport} direction={1} />
  </div>
)

const StepButton = observer(function StepButton({ viewport, direction }: Props & { direction: 1 | -1 }) {
  const t = useTranslation()
  const timer = useRef<ReturnType<typeof setInterval>>(undefined)
  const stop = () => clearInterval(timer.current)
  // A button that disappears while it is held would otherwise go on stepping.
  useEffect(() => stop, [])
  // Reads the index at each call, so a running interval goes on from the image shown by then.
  const move = (images = 1) => void viewport.updateStackIndex(viewport.oStackIndex + images * direction)
  const repeat = (images: number) => {
    // Each increase starts a new interval. Without ending the last one, both would run and only
    // one could still be stopped.
    stop()
    timer.current = setInterval(move, REPEAT_MS, images)
  }
  const press = useLongPress({
    onPress: move,
    // One image every 200 ms, five in a second.
    onLongPress: () => repeat(1),
    // Seconds count from 1: the second one picks 10 images for each tick, 50 in a second.
    onLongPressIncrease: second => repeat(STEPS[second - 1]),
    onLongPressEnd: stop,
    steps: true,
    maxSteps: STEPS.length,
    stepInterval: 1000,
  })
  return (
    <Button
      icon={direction < 0 ? 'arrowUp' : 'arrowDown'}
      iconSize={32}
      darkShadow
      label={t(`content.labels.viewer_shortcut_${direction < 0 ? 'previous' : 'next'}_image`)}
      className={styles.step}
      onPointerDown={press}
    />
  )
})
