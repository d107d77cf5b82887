/*
 * Shows a password field with an optional eye button, edit button and strength meter. The parent
 * holds the value; only whether it is readable is kept here. With the meter on, a password that is
 * long enough goes to useStrengthScore, and the score that comes back later feeds both the bars
 * and the description under them.
 */
import { memo, useState } from 'react'
import { PASSWORD_MIN_LENGTH, PASSWORD_STRENGTH_LABELS } from '../../forms/password-scale'
import { classNames } from '../class-names'
import type { FieldProps } from '../Field/field-props'
import { WithEditButton } from '../Field/WithEditButton'
import { IconInput } from '../IconInput/IconInput'
import { Input, type InputProps } from '../Input/Input'
import { useTranslation } from '../use-translation'
import styles from './PasswordInput.module.css'
import { StrengthBar } from './StrengthBar'
import { useStrengthScore } from './use-strength-score'

/** Stands for any password: its length says nothing. */
const PASSWORD_MASK = '•'.repeat(8)

export type PasswordInputProps = FieldProps<string> & {
  /** Shows how strong the password is; for new ones. */
  withMeter?: boolean
  /**
   * Without the icon nothing can reveal the text, so it stays hidden while the field is enabled.
   */
  hideVisibilityIcon?: boolean
  autoFocus?: boolean
  /** "current-password" or "new-password": what password managers offer. */
  autoComplete?: string
  onEditButtonClick?: () => void
  editLabel?: string
  disableEditing?: boolean
}

export const PasswordInput = memo(function PasswordInput(props: PasswordInputProps) {
  const {
    value = '',
    error,
    disabled,
    withMeter,
    hideVisibilityIcon,
    onEditButtonClick,
    editLabel,
    disableEditing,
    ...rest
  } = props
  const t = useTranslation()
  const [shown, setShown] = useState(false)
  // Setting state while rendering makes React render again before anything is displayed. It also
  // covers a value that the parent clears, and the condition is false the next time, so it doesn't
  // loop.
  if (shown && !value) setShown(false)
  const tooShort = value.length < PASSWORD_MIN_LENGTH
  // For null the hook keeps its last score, so an old one may come back here; that is why tooShort
  // is checked before the score is used.
  const score = useStrengthScore(withMeter && !tooShort ? value : null)

  // The order matters: a caller may replace autoComplete, but type, value and disabled come after
  // the rest and win.
  const field: InputProps = {
    autoComplete: withMeter ? 'new-password' : 'current-password',
    ...rest,
    type: shown || disabled ? 'text' : 'password',
    value: disabled ? PASSWORD_MASK : value,
    disabled,
    // The description below the meter takes the place of the message.
    error: withMeter ? undefined : error,
    invalid: Boolean(error),
  }
  // A score of 2 picks the third label; a score without a label gives an empty text.
  const description = tooShort
    ? t('forms.errors.password_too_short', { count: PASSWORD_MIN_LENGTH })
    : t.text(PASSWORD_STRENGTH_LABELS[score] ?? '')

  return (
    <div>
      <WithEditButton onClick={onEditButtonClick} label={editLabel} disabled={disableEditing}>
        {hideVisibilityIcon ? (
          <Input {...field} />
        ) : (
          <IconInput
            component={Input}
            {...field}
            iconName={shown ? 'showPassActive' : 'showPassInactive'}
            iconLabel={t(shown ? 'buttons.hide' : 'buttons.show')}
            iconClicked={shown}
            onIconClick={() => setShown(!shown && value !== '')}
          />
        )}
      </WithEditButton>
      {withMeter && (
        <>
          <StrengthBar
            barsAmount={PASSWORD_STRENGTH_LABELS.length}
            dirty={value !== ''}
            tooShort={tooShort}
            score={score}
          />
          {(value || error) && (
            <div role="status" className={classNames(styles.description, error && styles.invalid)}>
              {description}
            </div>
          )}
        </>
      )}
    </div>
  )
})
