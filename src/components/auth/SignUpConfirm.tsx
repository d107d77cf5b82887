import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { CONFIRMATION_CODE_LENGTH } from 'src/core/account-types'
import { AuthMode } from 'src/stores/auth/auth-mode'
import { useAuth } from '../contexts'
import { VerificationCodeForm } from '../forms/VerificationCodeForm'
import { useTranslation } from '../UI/use-translation'
import styles from './auth.module.css'

/** The mailed code that confirms a registration. */
export const SignUpConfirm = observer(function SignUpConfirm() {
  const t = useTranslation()
  const { registerStore, setAuthMode } = useAuth()
  const { delayedConfirmationMode, processing, sendVerificationCode } = registerStore
  useEffect(() => {
    if (!delayedConfirmationMode) setAuthMode(AuthMode.Login)
  }, [delayedConfirmationMode, setAuthMode])
  useEffect(() => () => registerStore.setActiveEmail(''), [registerStore])
  return (
    <>
      <h1 className={styles.title}>{t('headers.dialogs.confirm_your_account')}</h1>
      <p className={styles.text}>{t('content.descriptions.registration_check_email')}</p>
      <VerificationCodeForm
        codeLength={CONFIRMATION_CODE_LENGTH}
        processing={processing}
        onSubmit={sendVerificationCode}
      />
    </>
  )
})
