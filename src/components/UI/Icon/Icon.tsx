import { classNames } from '../class-names'
import { getGlyph, type IconName, LateGlyph } from './glyph'
import styles from './Icon.module.css'

export type { IconName }

/** They point along the line of reading. */
const DIRECTED: ReadonlySet<IconName> = new Set<IconName>([
  'arrowLeft',
  'arrowRight',
  'exit',
  'forward',
  'login',
  'logout',
  'paperPlane',
  'reply',
  'replyAll',
])

type Props = {
  name: IconName
  /** Pixels: 26 alone, 20 beside text, 16 inside a line of text. A style sheet may set another size. */
  size?: number
  className?: string
}

/** One glyph. It says nothing to screen readers: the control around it has the name. */
export function Icon({ name, size = 26, className }: Props) {
  const glyph = getGlyph(name)
  return (
    <svg
      className={classNames(styles.icon, DIRECTED.has(name) && styles.directed, className)}
      viewBox="0 0 24 24"
      width={size}
      height={size}
      aria-hidden="true"
    >
      {glyph ? <path d={glyph} /> : <LateGlyph name={name} />}
    </svg>
  )
}
