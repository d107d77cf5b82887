import { memo, useImperativeHandle, useRef } from 'react'
import { classNames } from '../class-names'
import { ErrorMessage } from '../ErrorMessage/ErrorMessage'
import { fieldAria, type FieldProps } from '../Field/field-props'
import { useTranslation } from '../use-translation'
import styles from './VerificationCodeInput.module.css'

type Props = FieldProps<string> & { codeLength?: number; autoFocus?: boolean }

/** One box for each digit. A single field lies over them, so that pasting and codes offered by the phone work. */
export const VerificationCodeInput = memo(function VerificationCodeInput(props: Props) {
  const { name = 'code', value = '', codeLength = 6, label, error, disabled, onChange, onBlur, autoFocus } = props
  const t = useTranslation()
  const input = useRef<HTMLInputElement>(null)
  useImperativeHandle<HTMLElement | null, HTMLElement | null>(props.ref, () => input.current)
  const report = (text: string) => onChange?.(text.replace(/\D/g, '').slice(0, codeLength))
  return (
    <div className={classNames(styles.code, error && styles.invalid)}>
      <div className={styles.boxes}>
        <input
          ref={input}
          id={name}
          name={name}
          type="text"
          inputMode="numeric"
          autoComplete="one-time-code"
          // oxlint-disable-next-line jsx-a11y/no-autofocus
          autoFocus={autoFocus}
          aria-label={label ?? t('forms.labels.code')}
          value={value}
          disabled={disabled}
          {...fieldAria(name, props)}
          onChange={event => report(event.target.value)}
          onPaste={event => {
            // A pasted code takes the place of a wrong one.
            event.preventDefault()
            report(event.clipboardData.getData('text'))
          }}
          onSelect={({ currentTarget }) => currentTarget.setSelectionRange(value.length, value.length)}
          onBlur={onBlur}
        />
        {Array.from({ length: codeLength }, (_, index) => (
          <span
            key={index}
            aria-hidden="true"
            className={index === Math.min(value.length, codeLength - 1) ? styles.current : undefined}
          >
            {value[index]}
          </span>
        ))}
      </div>
      {error && (
        <div id={`${name}-error`} className={styles.error}>
          <ErrorMessage message={error} />
        </div>
      )}
    </div>
  )
})
