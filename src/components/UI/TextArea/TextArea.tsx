/*
 * A text field of several lines within the common `Field` frame. The parent owns the text and gets
 * the new string from `onChange`, not the event. A missing value becomes an empty string, which
 * keeps the textarea controlled by React. The wrapper repeats the text in `data-text`.
 */
import { type FocusEvent, memo, type ReactNode } from 'react'
import { Field } from '../Field/Field'
import { fieldAria, type FieldProps } from '../Field/field-props'
import { useNativeElement } from '../Field/use-native-element'
import styles from './TextArea.module.css'

/**
 * `onBlur` is replaced because here it receives the focus event.
 */
type TextAreaProps = Omit<FieldProps<string>, 'onBlur'> & {
  /**
   * The browser applies it to typing; a longer `value` from the parent isn't cut.
   */
  maxLength?: number
  onBlur?: (event: FocusEvent<HTMLTextAreaElement>) => void
  /** A button inside the frame. */
  renderAction?: () => ReactNode
  className?: string
}

export const TextArea = memo(function TextArea(props: TextAreaProps) {
  const { name, value = '', label, required, error, disabled } = props
  const area = useNativeElement<HTMLTextAreaElement>(props.ref)
  return (
    <Field
      id={name}
      label={label}
      required={required}
      error={error}
      disabled={disabled}
      filled={Boolean(value)}
      className={props.className}
      buttons={props.renderAction?.()}
    >
      <div className={styles.grow} data-text={value}>
        <textarea
          ref={area}
          id={name}
          name={name}
          rows={1}
          value={value}
          disabled={disabled}
          maxLength={props.maxLength}
          {...fieldAria(name, props)}
          onChange={event => props.onChange?.(event.target.value)}
          onBlur={props.onBlur}
        />
      </div>
    </Field>
  )
})
