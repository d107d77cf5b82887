/*
 * Draws an on/off switch around a native checkbox, which brings the keyboard and form behaviour,
 * while a separate track element shows the state. The parent owns the value: a change is only
 * reported, and the switch moves when the new `value` comes back.
 */
import { type FocusEvent, memo, type ReactNode } from 'react'
import { classNames } from '../class-names'
import text from '../theme/text.module.css'
import styles from './Switcher.module.css'

type Props = {
  value?: boolean
  label?: ReactNode
  /**
   * Becomes the id of the input, not its `name` attribute.
   */
  name?: string
  disabled?: boolean
  /** The switch stands before the label. */
  switchFirst?: boolean
  className?: string
  labelClassName?: string
  onChange?: (value: boolean) => void
  onBlur?: (event: FocusEvent<HTMLInputElement>) => void
}

export const Switcher = memo(function Switcher(props: Props) {
  // The default keeps the checkbox controlled from the first render, even without a value.
  const { value = false, label, name, disabled, switchFirst, onChange, onBlur } = props
  return (
    <label
      className={classNames(styles.row, switchFirst && styles.first, disabled && styles.disabled, props.className)}
    >
      {label && <span className={props.labelClassName}>{label}</span>}
      <input
        type="checkbox"
        role="switch"
        id={name}
        checked={value}
        disabled={disabled}
        className={text.spoken}
        onChange={event => onChange?.(event.target.checked)}
        onBlur={onBlur}
      />
      <i className={classNames(styles.track, value && styles.on)} />
    </label>
  )
})
