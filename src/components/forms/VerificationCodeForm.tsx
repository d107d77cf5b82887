import { observer } from 'mobx-react-lite'
import { useController, useForm } from 'react-hook-form'
import { VERIFICATION_CODE_LENGTH } from 'src/core/account-types'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { Form } from '../UI/Form/Form'
import { VerificationCodeInput } from '../UI/VerificationCodeInput/VerificationCodeInput'
import { FORM_RULES } from './form-rules'
import styles from './VerificationCodeForm.module.css'

type Props = {
  /** A request with the code is under way. */
  processing?: boolean
  codeLength?: number
  onSubmit: (code: string) => unknown
  onCancel?: () => void
}

export const VerificationCodeForm = observer(function VerificationCodeForm(props: Props) {
  const { processing, codeLength = VERIFICATION_CODE_LENGTH, onSubmit, onCancel } = props
  const { control, handleSubmit } = useForm({ defaultValues: { code: '' } })
  const { field, fieldState } = useController({ name: 'code', control, rules: FORM_RULES.verificationCode(codeLength) })
  return (
    <Form className={styles.form} onSubmit={handleSubmit(({ code }) => void onSubmit(code))}>
      <VerificationCodeInput {...field} codeLength={codeLength} autoFocus error={fieldState.error?.message} />
      <ConfirmControls disabled={processing} pseudoDisabled={field.value.length < codeLength} onCancel={onCancel} />
    </Form>
  )
})
