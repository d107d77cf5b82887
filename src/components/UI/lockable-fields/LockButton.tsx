import { memo } from 'react'
import type { FieldIconProps } from '../IconInput/IconInput'
import { InputButtonIcon } from '../InputButtonIcon/InputButtonIcon'
import { useTranslation } from '../use-translation'

export type LockProps = {
  /** The item is private. */
  locked?: boolean
  /** The lock may be switched. */
  editable?: boolean
  /** Without it the state is fixed. */
  onLockButtonClick?: () => void
}

/** Keys by "private" and "can be switched"; the misspelt one is the translations' own. */
const TOOLTIPS = {
  locked: ['tooltips.this_information_is_always_private', 'tooltips.this_information_is_private_now'],
  open: ['tooltips.this_infrormation_is_always_public', 'tooltips.this_information_is_public_now'],
} as const

/** The lock as the icon of a field. */
export function useLock({ locked, editable, onLockButtonClick }: LockProps): FieldIconProps {
  const t = useTranslation()
  return {
    iconName: locked ? 'lockActiveDisabled' : 'lockInactiveDisabled',
    tooltip: t(TOOLTIPS[locked ? 'locked' : 'open'][onLockButtonClick ? 1 : 0]),
    iconClicked: !locked,
    iconDisabled: !editable,
    onIconClick: onLockButtonClick,
  }
}

type Props = Omit<LockProps, 'onLockButtonClick'> & { onClick?: () => void }

/** Tells whether an item is private, and switches it. */
export const LockButton = memo(function LockButton({ onClick, ...lock }: Props) {
  const { iconName, tooltip, iconClicked, iconDisabled } = useLock({ ...lock, onLockButtonClick: onClick })
  return (
    <InputButtonIcon
      iconName={iconName}
      tooltip={tooltip}
      active={iconClicked}
      disabled={iconDisabled}
      onClick={onClick}
    />
  )
})
