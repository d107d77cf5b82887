/*
 * Shows the code form in a dialog whose own buttons are hidden, so the form's controls do the
 * work. Cancelling the dialog and cancelling the form both reset the two-factor login in the
 * store, and a typed code goes straight to the store.
 */
import { observer } from 'mobx-react-lite'
import { useAuth } from '../contexts'
import { VerificationCodeForm } from '../forms/VerificationCodeForm'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../UI/use-translation'

/** The mailed code that an account asks for beside its password. */
export const TwoFactorCode = observer(function TwoFactorCode() {
  const t = useTranslation()
  // The two functions are handed on without their store, so they mustn't need it as their this.
  const { oUsername, cBusy, resetTwoFactorAuth, verifyTwoFactorAuth } = useAuth().loginStore
  return (
    <ConfirmModal
      comesByItself={false} // however long the server takes
      title={t('headers.content.two_factor_auth')}
      description={t('content.descriptions.two_factor_auth_code_sent', { username: oUsername })}
      hideCancelButton
      hideSubmitButton
      onCancel={resetTwoFactorAuth}
    >
      <VerificationCodeForm processing={cBusy} onCancel={resetTwoFactorAuth} onSubmit={verifyTwoFactorAuth} />
    </ConfirmModal>
  )
})
