/*
 * Draws the password strength as a row of bars that screen readers skip.
 */
import { memo } from 'react'
import { classNames } from '../class-names'
import styles from './StrengthBar.module.css'

type Props = {
  barsAmount: number
  /** There is a password. */
  dirty: boolean
  tooShort: boolean
  score: number
}

const COLORS = [styles.danger, styles.warning, styles.success, styles.success, styles.success]

export const StrengthBar = memo(function StrengthBar({ barsAmount, dirty, tooShort, score }: Props) {
  // A score of 2 lights three bars; a short password lights one, whatever score is passed. The cap
  // keeps the index within COLORS.
  const level = tooShort ? 0 : Math.min(score, 4)
  const lit = dirty ? level + 1 : 0
  return (
    <div aria-hidden="true" className={classNames(styles.bars, COLORS[level])}>
      {Array.from({ length: barsAmount }, (_, bar) => (
        <i key={bar} className={bar < lit ? styles.lit : undefined} />
      ))}
    </div>
  )
})
