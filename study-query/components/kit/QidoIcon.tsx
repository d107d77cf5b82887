import { QIDO_ICON_SET } from '../glyphs'
import styles from './QidoIcon.module.css'

export type QidoIconName = keyof typeof QIDO_ICON_SET

const isDirected = (name: QidoIconName) => name === 'arrowLeft' || name === 'arrowRight'

type Props = { name: QidoIconName; size?: number; className?: string }

/** It says nothing to screen readers: the control around it has the name. */
export const QidoIcon = ({ name, size = 20, className = '' }: Props) => (
  <svg
    className={`${styles.icon} ${isDirected(name) ? styles.directed : ''} ${className}`}
    viewBox="0 0 24 24"
    width={size}
    height={size}
    aria-hidden="true"
  >
    <path d={QIDO_ICON_SET[name]} />
  </svg>
)
