/*
 * Takes a numeric code through one real input and mirrors its characters in boxes hidden from
 * screen readers. Changes go through `typeCode`, which compares the new text with the old value as
 * its beginning; the caret is therefore kept at the end. The parent owns the value and says which
 * code was refused.
 */
import { memo } from 'react'
import { VERIFICATION_CODE_LENGTH } from 'src/core/accounts/account-types'
import { classNames } from '../class-names'
import { ErrorMessage } from '../ErrorMessage/ErrorMessage'
import { errorId, fieldAria, type FieldProps } from '../Field/field-props'
import { useNativeElement } from '../Field/use-native-element'
import { useTranslation } from '../use-translation'
import { typeCode } from './type-code'
import styles from './VerificationCodeInput.module.css'

type Props = FieldProps<string> & {
  codeLength?: number
  autoFocus?: boolean
  /** The last code that was sent in vain: typing takes its place. */
  refused?: string
}

/** One box for each digit. A single field lies over them, so that pasting and codes offered by the phone work. */
export const VerificationCodeInput = memo(function VerificationCodeInput(props: Props) {
  const { name = 'code', value = '', codeLength = VERIFICATION_CODE_LENGTH, label, error, disabled } = props
  const t = useTranslation()
  const input = useNativeElement<HTMLInputElement>(props.ref)
  // Holds only while the refused code stands unchanged. With `111111` refused, typing 2 gives `2`,
  // while deleting a digit gives `11111`, which no longer counts as refused.
  const isRefused = value !== '' && value === props.refused
  // The box marked as next. With six boxes, `123` marks index 3, a full code stays on 5, and a
  // refused one goes back to 0.
  const current = isRefused ? 0 : Math.min(value.length, codeLength - 1)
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
          autoFocus={props.autoFocus}
          aria-label={label ?? t('forms.labels.code')}
          value={value}
          disabled={disabled}
          {...fieldAria(name, props)}
          onChange={event => props.onChange?.(typeCode(value, event.target.value, codeLength, isRefused))}
          onPaste={event => {
            // A pasted code takes the place of a wrong one.
            event.preventDefault()
            // With nothing before it, the pasted text is reduced to its digits and cut to length:
            // `12 34-56` becomes `123456`.
            props.onChange?.(typeCode('', event.clipboardData.getData('text'), codeLength, false))
          }}
          onSelect={({ currentTarget }) => currentTarget.setSelectionRange(value.length, value.length)}
          onBlur={props.onBlur}
        />
        {Array.from({ length: codeLength }, (_, index) => (
          <span key={index} aria-hidden="true" className={index === current ? styles.current : undefined}>
            {value[index]}
          </span>
        ))}
      </div>
      {error && <ErrorMessage id={errorId(name)} className={styles.error} message={error} />}
    </div>
  )
})
