/*
 * Puts a switch inside a tooltip, with an optional description below it. The props it doesn't use
 * itself go on to `Switcher`. The tooltip text defaults to an empty string because `Tooltip` drops
 * its wrapper for undefined, and a text that came later would then remount the switch.
 */
import { memo } from 'react'
import { Tooltip } from '../Tooltip/Tooltip'
import { Switcher } from './Switcher'
import styles from './Switcher.module.css'

type Props = {
  name?: string
  label?: string
  value?: boolean
  onChange?: (value: boolean) => void
  labelFirst?: boolean
  labelClassName?: string
  className?: string
  disabled?: boolean
  /** Explains the switch below it. */
  description?: string
  tooltip?: string
}

/** A switch of the settings pages. */
export const Toggle = memo(function Toggle({ labelFirst, description, tooltip = '', className, ...rest }: Props) {
  return (
    <div className={className}>
      <Tooltip text={tooltip} className={styles.wide}>
        <Switcher {...rest} switchFirst={!labelFirst} />
      </Tooltip>
      {description && <p className={styles.description}>{description}</p>}
    </div>
  )
})
