/*
 * A controlled text field: Field gets the label, the error and the buttons, and the native input
 * inside it reports each change as a plain string. The text belongs to the caller, so what is
 * typed stays only if it comes back as value. Buttons come from three props in a fixed order:
 * rightIcons, rightContent, then renderAction.
 */
import {
  type FocusEvent,
  type InputHTMLAttributes,
  type MouseEvent,
  memo,
  type ReactNode,
  useEffect,
  useEffectEvent,
} from 'react'
import { classNames } from '../class-names'
import { Field } from '../Field/Field'
import field from '../Field/Field.module.css'
import { fieldAria, type FieldProps } from '../Field/field-props'
import { useNativeElement } from '../Field/use-native-element'
import type { IconName } from '../Icon/Icon'
import { InputButtonIcon } from '../InputButtonIcon/InputButtonIcon'
import styles from './Input.module.css'

type RightIcon = { icon: IconName; onClick?: () => void; tooltip?: string }

export type InputProps = Omit<FieldProps<string>, 'onBlur'> &
  Pick<InputHTMLAttributes<HTMLInputElement>, 'autoComplete' | 'inputMode' | 'maxLength'> & {
    type?: string
    placeholder?: string
    /** Both act once, when the field is first shown. */
    autoFocus?: boolean
    /**
     * Takes the focus as well, so autoFocus need not be set beside it.
     */
    autoSelect?: boolean
    rightContent?: ReactNode
    /**
     * Called anew on each render of the field. IconInput hands in its button this way.
     */
    renderAction?: () => ReactNode
    /** Each glyph once. */
    rightIcons?: readonly RightIcon[]
    /** Text on the bare panel: no line until the field is in use. */
    alternative?: boolean
    /** Red without a text of its own below. */
    invalid?: boolean
    className?: string
    /**
     * Takes the place of the onBlur left out of FieldProps above, and passes on the input's own
     * event.
     */
    onBlur?: (event: FocusEvent<HTMLInputElement>) => void
    onFocus?: (event: FocusEvent<HTMLInputElement>) => void
    onClick?: (event: MouseEvent<HTMLInputElement>) => void
  }

/**
 * The props are compared shallowly, so an array or function written inline by the caller makes the
 * field render again each time.
 */
export const Input = memo(function Input(props: InputProps) {
  // An undefined value becomes an empty string, which keeps the input controlled from the first
  // render on; null would not be replaced.
  const { name, value = '', type = 'text', placeholder, label, required, error, disabled, rightIcons } = props
  const input = useNativeElement<HTMLInputElement>(props.ref)

  // An effect event sees the current props without being a dependency, so the effect below can
  // keep its empty list and later changes of these props don't pull the focus back.
  const takeFocus = useEffectEvent(() => {
    if (props.autoSelect || props.autoFocus) input.current?.focus()
    if (props.autoSelect) input.current?.select()
  })
  useEffect(() => takeFocus(), [])

  // A placeholder counts as filled just as a value does, and so does the text '0', since only an
  // empty string is falsy.
  return (
    <Field
      id={name}
      label={label}
      required={required}
      error={error}
      invalid={props.invalid}
      disabled={disabled}
      filled={Boolean(value || placeholder)}
      className={classNames(props.alternative && styles.alternative, props.className)}
      buttons={
        <>
          {rightIcons?.map(({ icon, tooltip, onClick }) => (
            <InputButtonIcon key={icon} iconName={icon} tooltip={tooltip} onClick={onClick} />
          ))}
          {props.rightContent}
          {props.renderAction?.()}
        </>
      }
    >
      <input
        ref={input}
        id={name}
        name={name}
        type={type}
        value={value}
        placeholder={placeholder}
        disabled={disabled}
        // The browser would keep findings, and offer them to whoever sits here next.
        autoComplete={props.autoComplete ?? 'off'}
        inputMode={props.inputMode}
        maxLength={props.maxLength}
        className={field.text}
        {...fieldAria(name, props)}
        onChange={event => props.onChange?.(event.target.value)}
        onBlur={props.onBlur}
        onFocus={props.onFocus}
        onClick={props.onClick}
      />
    </Field>
  )
})
