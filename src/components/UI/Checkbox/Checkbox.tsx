/*
 * Draws a checkbox as two parts: a native input that takes the clicks and holds the state for the
 * browser, and a `Tick` that shows the same state as a picture. The value belongs to the parent: a
 * click only reports the wanted boolean, and the box changes once the parent passes it back as
 * `value`.
 */
import { memo, type ReactNode, useEffect, useImperativeHandle, useRef } from 'react'
import { classNames } from '../class-names'
import { ErrorMessage } from '../ErrorMessage/ErrorMessage'
import { errorId, fieldAria, type FieldProps } from '../Field/field-props'
import { Icon, type IconName } from '../Icon/Icon'
import text from '../theme/text.module.css'
import styles from './Checkbox.module.css'
import { Tick } from './Tick'

type Props = Omit<FieldProps<boolean>, 'label'> & {
  /** Only some of what the box stands for is chosen. */
  partial?: boolean
  label?: ReactNode
  labelClass?: string
  /** The box stands after the label. */
  labelFirst?: boolean
  icon?: IconName
  iconClassName?: string
  leftContent?: ReactNode
  boxClassName?: string
  className?: string
}

export const Checkbox = memo(function Checkbox(props: Props) {
  const { name, value = false, partial = false, label, labelFirst, icon, error, disabled } = props
  const input = useRef<HTMLInputElement>(null)
  // The parent's ref receives the input element itself, while the component keeps its own ref for
  // the effect below.
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(props.ref, () => input.current)
  useEffect(() => {
    // `indeterminate` exists only as a DOM property, not as an HTML attribute, so it has to be set
    // on the element after rendering.
    if (input.current) input.current.indeterminate = partial
  }, [partial])

  const box = <Tick value={value} partial={partial} className={props.boxClassName} />
  return (
    <>
      <label className={classNames(styles.row, disabled && styles.disabled, props.className)}>
        <input
          ref={input}
          type="checkbox"
          id={name}
          checked={value}
          disabled={disabled}
          className={text.spoken}
          {...fieldAria(name, props)}
          onChange={event => {
            props.onChange?.(event.target.checked)
            // A choice is complete as soon as it is made, so the field counts as left right after
            // the change, with the new value already reported.
            props.onBlur?.()
          }}
        />
        {!labelFirst && box}
        {icon && <Icon name={icon} size={20} className={props.iconClassName} />}
        {props.leftContent}
        <span className={classNames(styles.label, props.labelClass)}>{label}</span>
        {labelFirst && box}
      </label>
      {error && <ErrorMessage id={errorId(name)} message={error} />}
    </>
  )
})
