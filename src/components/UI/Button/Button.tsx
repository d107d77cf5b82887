import type { MouseEvent, PointerEvent, ReactNode } from 'react'
import { classNames } from '../class-names'
import { Icon, type IconName } from '../Icon/Icon'
import { Tooltip } from '../Tooltip/Tooltip'
import text from '../theme/text.module.css'
import styles from './Button.module.css'

export enum ButtonTheme {
  Primary = 'Primary',
  Secondary = 'Secondary',
}

export type ButtonProps = {
  children?: ReactNode
  icon?: IconName
  /** Pixels of the glyph: 26 alone, 20 beside text. */
  iconSize?: number
  /** After the content: a badge. */
  indicator?: ReactNode
  theme?: ButtonTheme
  type?: 'button' | 'submit'
  disabled?: boolean
  /** Looks disabled, but clicks still arrive. */
  pseudoDisabled?: boolean
  /** The current choice. */
  active?: boolean
  darkShadow?: boolean
  lightShadow?: boolean
  tooltipText?: string
  tooltipClass?: string
  /** The name for screen readers, where neither text nor tooltip gives one. */
  label?: string
  /** What the button opens, and whether that is open. */
  opens?: 'menu' | 'dialog'
  expanded?: boolean
  /** For switches: says "pressed" to screen readers. */
  pressed?: boolean
  /** What it leads to is on show. */
  current?: true
  onClick?: () => void
  onClickEvent?: (event: MouseEvent<HTMLButtonElement>) => void
  onMouseEnter?: (event: MouseEvent<HTMLButtonElement>) => void
  onPointerDown?: (event: PointerEvent<HTMLButtonElement>) => void
  className?: string
}

export function Button(props: ButtonProps) {
  const { children, icon, theme = ButtonTheme.Primary, type = 'button', tooltipText, onClick, onClickEvent } = props
  const iconOnly = icon !== undefined && (children ?? '') === ''
  const name = props.label ?? ((iconOnly && tooltipText) || undefined)
  const clickable = Boolean(onClick || onClickEvent) || type === 'submit'
  const button = (
    <button
      type={type}
      disabled={props.disabled}
      aria-disabled={props.pseudoDisabled || undefined}
      aria-label={props.indicator ? undefined : name}
      aria-haspopup={props.opens}
      aria-expanded={props.expanded}
      aria-pressed={props.pressed}
      aria-current={props.current}
      className={classNames(
        iconOnly ? styles.iconOnly : classNames(styles.button, styles[theme]),
        clickable && styles.clickable,
        props.pseudoDisabled && styles.pseudoDisabled,
        props.active && styles.active,
        props.darkShadow && styles.darkShadow,
        props.lightShadow && styles.lightShadow,
        props.className,
      )}
      onClick={event => {
        onClick?.()
        onClickEvent?.(event)
      }}
      onMouseEnter={props.onMouseEnter}
      onPointerDown={props.onPointerDown}
    >
      {icon && <Icon name={icon} size={props.iconSize ?? (iconOnly ? 26 : 20)} />}
      {props.indicator && name && <span className={text.spoken}>{name} </span>}
      {children}
      {props.indicator}
    </button>
  )
  return (
    <Tooltip text={tooltipText} className={props.tooltipClass}>
      {button}
    </Tooltip>
  )
}
