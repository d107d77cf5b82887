import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useController, useForm } from 'react-hook-form'
import { FORM_RULES } from '../forms/form-rules'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { Form } from '../UI/Form/Form'
import { PasswordInput } from '../UI/PasswordInput/PasswordInput'
import text from '../UI/theme/text.module.css'
import { useTranslation } from '../UI/use-translation'
import { VerificationCodeInput } from '../UI/VerificationCodeInput/VerificationCodeInput'
import styles from './auth.module.css'
import { ERROR_DELAY_MS } from './error-delay'

type Values = { code: string; newPassword: string }
type Props = {
  /** The last answer is on its way. */
  processing?: boolean
  onCancel: () => void
  onSubmit: (values: Values) => unknown
}

/** A mailed code and the password that it allows to set. */
export const PasswordChangeWithVerificationForm = observer(function PasswordChangeWithVerificationForm(props: Props) {
  const { processing, onCancel, onSubmit } = props
  const t = useTranslation()
  const { control, handleSubmit, setFocus } = useForm<Values>({
    defaultValues: { code: '', newPassword: '' },
    mode: 'onBlur',
    reValidateMode: 'onBlur',
    delayError: ERROR_DELAY_MS,
  })
  const code = useController({ name: 'code', control, rules: FORM_RULES.verificationCode() })
  const password = useController({ name: 'newPassword', control, rules: FORM_RULES.password })
  const [refused, setRefused] = useState<string>()
  const send = async (values: Values) => {
    setFocus('code') // whoever is told that it was wrong types the next one at once, and sees it
    await onSubmit(values)
    setRefused(values.code) // an accepted one takes this form away
  }
  return (
    <Form className={styles.form} onSubmit={handleSubmit(send)}>
      <VerificationCodeInput {...code.field} autoFocus refused={refused} error={code.fieldState.error?.message} />
      {/* Takes the address that browsers would else write into the code. */}
      <input
        type="email"
        id="prevent_autofill"
        name="prevent_autofill"
        className={text.spoken}
        tabIndex={-1}
        aria-hidden="true"
      />
      <PasswordInput
        {...password.field}
        label={t('forms.labels.new_password_2')}
        required
        withMeter
        error={password.fieldState.error?.message}
      />
      <ConfirmControls disabled={processing} onCancel={onCancel} />
    </Form>
  )
})
