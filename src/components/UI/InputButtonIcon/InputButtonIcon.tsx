import { memo } from 'react'
import { classNames } from '../class-names'
import type { IconName } from '../Icon/Icon'
import { IconButton } from '../IconButton/IconButton'
import styles from './InputButtonIcon.module.css'

type InputButtonIconProps = {
  iconName: IconName
  /** In the theme colour. */
  active?: boolean
  disabled?: boolean
  tooltip?: string
  /** The name for screen readers, where there is no tooltip. */
  label?: string
  className?: string
  onClick?: () => void
}

/** The glyph button at the right end of a field. */
export const InputButtonIcon = memo(function InputButtonIcon(props: InputButtonIconProps) {
  const { iconName, active, disabled, tooltip, label, className, onClick } = props
  return (
    <IconButton
      icon={iconName}
      box={34}
      disabled={disabled}
      label={label}
      tooltipText={tooltip}
      tooltipClass={className}
      className={classNames(styles.button, active && styles.active, !tooltip && className)}
      onClick={() => onClick?.()}
    />
  )
})
