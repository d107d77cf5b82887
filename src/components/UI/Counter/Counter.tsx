import { useEffect, useEffectEvent, useState } from 'react'
import { classNames } from '../class-names'
import styles from './Counter.module.css'

const STEP_MS = 500

type Props = {
  /** Milliseconds; each number stands for half a second. */
  maxTime: number
  onEnd: () => void
  className?: string
}

/** Counts down over a picture, "3", "2", "1", before something begins. */
export function Counter({ maxTime, onEnd, className }: Props) {
  const [left, setLeft] = useState(maxTime)
  const end = useEffectEvent(onEnd)
  useEffect(() => {
    const timer = setTimeout(() => (left > STEP_MS ? setLeft(left - STEP_MS) : end()), Math.min(left, STEP_MS))
    return () => clearTimeout(timer)
  }, [left])
  return (
    <div role="status" className={classNames(styles.counter, className)}>
      {Math.ceil(left / STEP_MS)}
    </div>
  )
}
