/*
 * Two drawings share the same path strings, so a change to one string shows in both. The strings
 * can be joined without a separator because each begins with an absolute move.
 */
import { memo } from 'react'
import { classNames } from '../class-names'
import styles from './Logo.module.css'

/**
 * Two half arcs, since a single arc can't close a circle: 19.2 to the right and back gives the
 * centre (13.5, 18.5) and the radius 9.6.
 */
const RING = 'M3.9 18.5a9.6 9.6 0 1 0 19.2 0a9.6 9.6 0 1 0 -19.2 0'
/**
 * Runs from the ring's centre to (22.8, 27.8), about 13.2 away and so beyond the ring.
 */
const POINTER = 'M13.5 18.5l9.3 9.3'
const LETTERS =
  'M31 13.8v7.4a5.4 5.4 0 0 0 10.8 0v-7.4M41.8 21v6.1M62.4 20.4a6.6 6.6 0 1 1 -13.2 0a6.6 6.6 0 1 1 13.2 0M70 27.1v-7.3a6 6 0 0 1 5.6 -6M82 6.6v20.5'
/**
 * Strokes around (42, 42), the centre of the large drawing's circles. The first runs from 25.5 to
 * 30 units away, between the radii 18 and 34. The lower right diagonal has none, as the line to
 * (61, 61) points there.
 */
const GRADUATION =
  'M42 16.5L42 12M49.1 15.4L49.8 13M55.8 18.2L57 16M61.4 22.6L63.2 20.8M65.8 28.2L68 27M68.6 34.9L71 34.2M67.5 42L72 42M68.6 49.1L71 49.8M65.8 55.7L68 57M55.8 65.8L57 68M49.1 68.6L49.8 71M42 67.5L42 72M34.9 68.6L34.2 71M28.2 65.8L27 68M22.6 61.4L20.8 63.2M18.2 55.8L16 57M15.4 49.1L13 49.8M16.5 42L12 42M15.4 34.9L13 34.2M18.2 28.2L16 27M22.6 22.6L20.8 20.8M28.2 18.2L27 16M34.9 15.4L34.2 13'

/** The wordmark of the header: 93 by 38 units, 80 pixels wide. */
export const Logo = memo(({ className }: { className?: string }) => (
  <svg viewBox="0 0 93 38" role="img" aria-label="Quorl" className={classNames(styles.logo, className)}>
    <path d={RING + LETTERS} />
    <path d={POINTER} className={styles.pointer} />
  </svg>
))

/** The drawing of the start screen, as wide as its container. */
export const PlaceholderLogo = memo(() => (
  <svg viewBox="0 0 248 100" role="img" aria-label="Quorl" className={styles.large}>
    <circle cx="42" cy="42" r="34" className={styles.emblem} />
    <g className={styles.marks}>
      <circle cx="42" cy="42" r="18" />
      <path d="M42 42l19 19" />
      <path d={GRADUATION} className={styles.graduation} />
    </g>
    <path d={RING + POINTER + LETTERS} transform="translate(88 -3) scale(1.78)" />
    <text x="95" y="72">
      From you to them.
    </text>
  </svg>
))
