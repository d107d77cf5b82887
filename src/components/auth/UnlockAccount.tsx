/*
 * Asks for the mailed code while the store holds the name of a locked account, then tells that the
 * account is open and has the login tried again. The support store's step and name decide which
 * dialog is up, if any.
 */
import { observer } from 'mobx-react-lite'
import { LoginHelpAction, SupportStep } from 'src/stores/auth/support-store'
import { useAuth } from '../contexts'
import { VerificationCodeForm } from '../forms/VerificationCodeForm'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../UI/use-translation'

/** The mailed code for an account that a login found locked, and the login after it. */
export const UnlockAccount = observer(function UnlockAccount() {
  const t = useTranslation()
  const auth = useAuth()
  // Read without usePart or a fallback, so the support part has to be there before this renders;
  // the next line would throw on undefined.
  const supportStore = auth.supportStore.part
  const { step, processing, oLockedAccountUsername: username, sendRequest } = supportStore
  const finish = () => {
    supportStore.reset()
    supportStore.setLockedAccountUsername(null)
  }
  // Checked before the name, so that the code form doesn't come up again while the name is still
  // set.
  if (step === SupportStep.UnlockAccount) {
    return (
      <ConfirmModal
        title={t('headers.dialogs.unlock_the_account')}
        description={t('modal.account_unlocked')}
        onConfirm={() => {
          // Cancelling the code form runs finish alone, without another login.
          finish()
          auth.loginStore.setShouldRetryLogin(true)
        }}
      />
    )
  }
  if (!username) return null
  return (
    <ConfirmModal
      comesByItself={false} // however long the server takes
      title={t('headers.content.account_blocked')}
      description={t('content.descriptions.registration_check_email')}
    >
      <VerificationCodeForm
        processing={processing}
        onCancel={finish}
        onSubmit={code => sendRequest(LoginHelpAction.UnlockAccount, '', username, code)}
      />
    </ConfirmModal>
  )
})
