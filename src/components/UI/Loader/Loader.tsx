/*
 * Draws eight dots on a circle, each with its own animation delay, and has a name for screen
 * readers.
 */
import { classNames } from '../class-names'
import { useTranslation } from '../use-translation'
import styles from './Loader.module.css'

/**
 * The numbers are indices into the list of looks in Loader, so both must keep the same order.
 */
export enum LoaderTheme {
  Black = 0,
  Primary = 1,
  White = 2,
}

/**
 * Index 0 gives (80, 50) and -1s, index 2 gives (50, 80) and -0.75s. A negative delay starts an
 * animation part way through, so no dot waits at first. The delays all differ and serve as keys.
 */
const DOTS = Array.from({ length: 8 }, (_, index) => {
  const angle = (index * Math.PI) / 4
  return { x: 50 + 30 * Math.cos(angle), y: 50 + 30 * Math.sin(angle), delay: `${index / 8 - 1}s` }
})

type Props = {
  theme?: LoaderTheme
  size?: 'small' | 'medium'
  /** No disc behind the dots. */
  transparent?: boolean
  className?: string
}

export function Loader({ theme = LoaderTheme.Primary, size = 'medium', transparent, className }: Props) {
  const t = useTranslation()
  const look = [styles.black, styles.primary, styles.white][theme]
  return (
    <svg
      role="progressbar"
      aria-label={t('content.labels.loading')}
      viewBox="0 0 100 100"
      className={classNames(styles.loader, styles[size], look, transparent && styles.transparent, className)}
    >
      {DOTS.map(({ x, y, delay }) => (
        <circle key={delay} cx={x} cy={y} r="6" style={{ animationDelay: delay }} />
      ))}
    </svg>
  )
}
