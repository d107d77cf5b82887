import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { useController, useForm } from 'react-hook-form'
import { VERIFICATION_CODE_LENGTH } from 'src/core/accounts/account-types'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { Form } from '../UI/Form/Form'
import { VerificationCodeInput } from '../UI/VerificationCodeInput/VerificationCodeInput'
import { FORM_RULES } from './form-rules'
import styles from './VerificationCodeForm.module.css'

type Props = {
  /** A request with the code is under way. */
  processing?: boolean
  cancelDisabled?: boolean
  codeLength?: number
  onSubmit: (code: string) => unknown
  onCancel?: () => void
}

export const VerificationCodeForm = observer(function VerificationCodeForm(props: Props) {
  const { processing, codeLength = VERIFICATION_CODE_LENGTH, onSubmit, onCancel } = props
  const { control, handleSubmit, setFocus, clearErrors } = useForm({
    defaultValues: { code: '' },
    reValidateMode: 'onSubmit',
  })
  const [refused, setRefused] = useState<string>()
  const send = async ({ code }: { code: string }) => {
    setFocus('code') // whoever is told that it was wrong types the next one at once
    await onSubmit(code)
    setRefused(code) // an accepted one takes this form away
  }
  const { field, fieldState } = useController({ name: 'code', control, rules: FORM_RULES.verificationCode(codeLength) })
  return (
    <Form className={styles.form} onSubmit={handleSubmit(send)}>
      <VerificationCodeInput
        {...field}
        onChange={code => {
          clearErrors() // nobody is told of missing digits while typing them
          field.onChange(code)
        }}
        codeLength={codeLength}
        autoFocus
        refused={refused}
        error={fieldState.error?.message}
      />
      <ConfirmControls
        disabled={processing}
        cancelDisabled={props.cancelDisabled}
        pseudoDisabled={field.value.length < codeLength}
        onCancel={onCancel}
      />
    </Form>
  )
})
