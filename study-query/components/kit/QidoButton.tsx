/*
 * Draws a button with optional icons around its words and passes other attributes through. These
 * are spread after the defaults, so a caller can replace `type` and `title`, while the class names
 * are joined last.
 */
import type { ButtonHTMLAttributes } from 'react'
import styles from './QidoButton.module.css'
import { QidoIcon, type QidoIconName } from './QidoIcon'

type Props = ButtonHTMLAttributes<HTMLButtonElement> & {
  startIcon?: QidoIconName
  endIcon?: QidoIconName
  iconSize?: number
  /** Flat ones have no ground; an icon without words is square. */
  fillMode?: 'solid' | 'outline' | 'flat'
  themeColor?: 'primary' | 'error'
}

export function QidoButton(props: Props) {
  const {
    startIcon,
    endIcon,
    iconSize,
    fillMode = 'solid',
    themeColor = 'primary',
    className,
    children,
    ...rest
  } = props
  // Only a start icon without children counts; its `aria-label` then doubles as the tooltip.
  const isIcon = !children && startIcon
  const names = [styles.button, styles[fillMode], styles[themeColor], isIcon && styles.icon, className]
  return (
    <button
      type="button"
      title={isIcon ? rest['aria-label'] : undefined}
      {...rest}
      className={names.filter(Boolean).join(' ')}
    >
      {startIcon && <QidoIcon name={startIcon} size={iconSize} />}
      {children}
      {endIcon && <QidoIcon name={endIcon} size={iconSize} />}
    </button>
  )
}
