import { memo, type ReactNode } from 'react'
import styles from '../Checkbox/Checkbox.module.css'
import { classNames } from '../class-names'
import { Icon } from '../Icon/Icon'
import text from '../theme/text.module.css'

type Props = {
  selected?: boolean
  value: string
  /** Of the group. */
  name?: string
  label?: ReactNode
  middleContent?: ReactNode
  rightContent?: ReactNode
  fullWidth?: boolean
  onChange?: (value: string) => void
  onBlur?: () => void
}

export const RadioButton = memo(function RadioButton(props: Props) {
  const { selected = false, value, name, label, middleContent, rightContent, fullWidth, onChange, onBlur } = props
  return (
    <label className={styles.row} style={fullWidth ? { width: '100%' } : undefined}>
      <input
        type="radio"
        id={value}
        name={name}
        value={value}
        checked={selected}
        className={text.spoken}
        onChange={() => {
          onChange?.(value)
          onBlur?.()
        }}
      />
      <span className={classNames(styles.box, styles.round, selected && styles.on)}>
        {selected && <Icon name="swift" size={16} />}
      </span>
      {middleContent}
      <span className={styles.label}>{label}</span>
      {rightContent}
    </label>
  )
})
