/*
 * Shows the dialog that follows a request for help with signing in. The step of the support store
 * decides between a plain notice, which leads back to the login when closed, and a form for the
 * code and the new password, which leads there only once the change has succeeded.
 */
import { observer } from 'mobx-react-lite'
import type { TextKey } from 'src/core/language/i18n'
import { AuthMode } from 'src/stores/auth/auth-mode'
import { SupportStep } from 'src/stores/auth/support-store'
import { useAuth } from '../contexts'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../UI/use-translation'
import { PasswordChangeWithVerificationForm } from './PasswordChangeWithVerificationForm'

/**
 * A step that is missing here gives a dialog without title and description.
 */
const TEXTS: Partial<Record<SupportStep, { title: TextKey; description: TextKey }>> = {
  [SupportStep.ForgotUsername]: {
    title: 'headers.dialogs.forgot_user_name',
    description: 'modal.forgot_user_name_modal_text',
  },
  [SupportStep.ResetPasswordChange]: {
    title: 'modal.reset_password_title',
    description: 'modal.reset_password_text',
  },
  [SupportStep.ResetConfirmationCode]: {
    title: 'headers.dialogs.verify_account',
    description: 'modal.registration_confirmation_email_resent',
  },
  [SupportStep.ResetUnlockCode]: {
    title: 'headers.dialogs.unlock_the_account',
    description: 'flash.messages.please_check_the_email_and_enter_the_code_when_logging_in',
  },
}

/** Says what has been mailed, and takes the new password. */
export const AuthHelpModal = observer(function AuthHelpModal({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  const auth = useAuth()
  const supportStore = auth.supportStore.part
  const { step, email, processing, sendChangePasswordRequest } = supportStore
  const texts = TEXTS[step]
  // The password form submits by itself, so for this step the dialog gives up its own submit
  // button and keys.
  const takesPassword = step === SupportStep.ResetPasswordChange

  // Serves both as confirming a notice and as cancelling the password form. Either way the count
  // of requests starts again at 0 before the parent is told.
  const close = () => {
    // Cancelling the password form leaves the mode as it is.
    if (!takesPassword) auth.setAuthMode(AuthMode.Login)
    supportStore.passwordChangeRequestCount = 0
    onClose()
  }
  return (
    <ConfirmModal
      title={texts && t(texts.title)}
      description={texts && t(texts.description, { email })}
      hideCancelButton
      hideSubmitButton={takesPassword}
      submitKeys={!takesPassword}
      onConfirm={close}
    >
      {takesPassword && (
        <PasswordChangeWithVerificationForm
          processing={processing}
          onCancel={close}
          onSubmit={async ({ code, newPassword }) => {
            // After a refused request the mode stays, so that the person isn't sent to the login
            // with a password that was not changed.
            if (await sendChangePasswordRequest(code, newPassword)) auth.setAuthMode(AuthMode.Login)
          }}
        />
      )}
    </ConfirmModal>
  )
})
