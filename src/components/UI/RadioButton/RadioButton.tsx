/*
 * A row with a drawn radio circle, its label and optional content on either side of the label. The
 * surrounding `label` element passes clicks anywhere on the row's text to the native input.
 */
import { memo, type ReactNode } from 'react'
import styles from '../Checkbox/Checkbox.module.css'
import { classNames } from '../class-names'
import { Icon } from '../Icon/Icon'
import { RadioInput, type RadioProps } from './RadioInput'

type Props = RadioProps & {
  label?: ReactNode
  middleContent?: ReactNode
  rightContent?: ReactNode
  fullWidth?: boolean
}

export const RadioButton = memo(function RadioButton(props: Props) {
  const { label, middleContent, rightContent, fullWidth, ...radio } = props
  // Read from `radio` without being taken out of it, since the input and the drawn circle both
  // need it.
  const { selected } = radio
  return (
    <label className={styles.row} style={fullWidth ? { width: '100%' } : undefined}>
      <RadioInput {...radio} />
      <span className={classNames(styles.box, styles.round, selected && styles.on)}>
        {selected && <Icon name="swift" size={16} />}
      </span>
      {middleContent}
      <span className={styles.label}>{label}</span>
      {rightContent}
    </label>
  )
})
