/*
 * Draws form fields, a text input and a drop-down, in a shared frame with a label and an error
 * message. The frame and the control get the same props, so that what is seen and what is read out
 * agree on when a field is invalid.
 */
import type { InputHTMLAttributes, ReactNode, SelectHTMLAttributes } from 'react'
import type { PickerOption } from '../../search/study-search-values'
import styles from './fields.module.css'
import { QidoIcon } from './QidoIcon'

type WrapperProps = {
  id: string
  label: string
  /** Where the field's place says what it is for, the label is only read out. */
  hasHiddenLabel?: boolean
  touched?: boolean
  validationMessage?: string
}

function Labeled({
  id,
  label,
  hasHiddenLabel,
  touched,
  validationMessage,
  children,
}: WrapperProps & { children: ReactNode }) {
  // A message is held back until the field has been touched; an empty one counts as none.
  const message = touched && validationMessage
  return (
    <div className={`${styles.field} ${hasHiddenLabel ? styles.bare : ''}`} data-invalid={message ? true : undefined}>
      {!hasHiddenLabel && (
        <label htmlFor={id} title={label}>
          {label}
        </label>
      )}
      <div className={styles.line}>{children}</div>
      {message && (
        <div id={`${id}_error`} role="alert" className={styles.message}>
          {message}
        </div>
      )}
    </div>
  )
}

/**
 * The error id must match the one that `Labeled` gives its message: the field `a` points to
 * `a_error`, and only while that is drawn.
 */
const getAria = ({ id, label, hasHiddenLabel, touched, validationMessage }: WrapperProps) => ({
  id,
  'aria-label': hasHiddenLabel ? label : undefined,
  'aria-invalid': touched && validationMessage ? true : undefined,
  'aria-describedby': touched && validationMessage ? `${id}_error` : undefined,
})

export function LabeledInputField(props: WrapperProps & Omit<InputHTMLAttributes<HTMLInputElement>, 'id'>) {
  // Taken out so that they don't land on the DOM element as unknown attributes. `getAria` is
  // spread last and so wins over a caller's own `aria-label`.
  const { label: _label, hasHiddenLabel: _hidden, touched: _touched, validationMessage: _message, ...rest } = props
  return (
    <Labeled {...props}>
      <input type="text" autoComplete="off" spellCheck={false} {...rest} {...getAria(props)} />
    </Labeled>
  )
}

type DropDownProps = WrapperProps & {
  options: readonly PickerOption[]
  value: string
  onChange: (id: string) => void
} & Omit<SelectHTMLAttributes<HTMLSelectElement>, 'id' | 'value' | 'onChange'>

/** The list is the browser's own: it needs no library, and on a phone it is the one that people know. */
export function LabeledDropDownField({ options, value, onChange, ...props }: DropDownProps) {
  const { label: _label, hasHiddenLabel: _hidden, touched: _touched, validationMessage: _message, ...rest } = props
  // A value that no option has gets a hidden option; without it the first option would look
  // chosen.
  return (
    <Labeled {...props}>
      <select {...rest} {...getAria(props)} value={value} onChange={event => onChange(event.target.value)}>
        {!options.some(({ id }) => id === value) && <option value={value} hidden />}
        {options.map(({ id, text }) => (
          <option key={id} value={id}>
            {text}
          </option>
        ))}
      </select>
      <QidoIcon name="arrowDown" />
    </Labeled>
  )
}
