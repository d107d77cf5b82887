import { type ComponentType, memo, type ReactNode } from 'react'
import type { IconName } from '../Icon/Icon'
import { InputButtonIcon } from '../InputButtonIcon/InputButtonIcon'

/** The button that a field carries at its right end. */
export type FieldIconProps = {
  iconName: IconName
  tooltip?: string
  /** The name for screen readers, where there is no tooltip. */
  iconLabel?: string
  /** In the theme colour. */
  iconClicked?: boolean
  iconDisabled?: boolean
  buttonClassName?: string
  onIconClick?: () => void
}

type HostProps<Props> = FieldIconProps & { component: ComponentType<Props & { renderAction?: () => ReactNode }> }

function FieldWithIcon<Props extends object>(props: HostProps<Props> & Props) {
  const { component: Inner, iconName, tooltip, iconLabel, iconClicked, iconDisabled, buttonClassName, ...rest } = props
  const { onIconClick, ...field } = rest
  const renderAction = () => (
    <InputButtonIcon
      iconName={iconName}
      tooltip={tooltip}
      label={iconLabel}
      active={iconClicked}
      disabled={iconDisabled}
      className={buttonClassName}
      onClick={onIconClick}
    />
  )
  return <Inner {...(field as unknown as Props)} renderAction={renderAction} />
}

/** Any field of the kit with an icon button in its frame. */
export const IconInput = memo(FieldWithIcon) as typeof FieldWithIcon
