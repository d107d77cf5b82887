/*
 * Shows the two-factor setting as a switch and, when the store asks for it, the dialog that takes
 * the mailed code. The component holds no state: the switch displays the store's value, and a
 * press only calls `updateTwoFactorAuth`. Closing the dialog and cancelling the code form lead to
 * the same store method.
 */
import { observer } from 'mobx-react-lite'
import { useSession } from '../contexts'
import { VerificationCodeForm } from '../forms/VerificationCodeForm'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { Toggle } from '../UI/Switcher/Toggle'
import { useTranslation } from '../UI/use-translation'

/** Counts at once; who switches it off proves by a mailed code that the account is theirs. */
export const TwoFactorSwitch = observer(function TwoFactorSwitch() {
  const t = useTranslation()
  // The confirm and cancel methods are handed on without their object, so they have to work when
  // called without `this`.
  const settings = useSession().userSettingsStore
  return (
    <>
      <Toggle
        labelFirst
        label={t('content.labels.two_factor_auth')}
        value={settings.oTwoFactorAuth}
        onChange={value => void settings.updateTwoFactorAuth(value)}
      />
      {settings.oShowTwoFactorAuthDisableModal && (
        <ConfirmModal
          warning
          title={t('content.labels.disable_two_factor_auth')}
          description={t('content.descriptions.disable_2fa_code_sent')}
          hideCancelButton
          hideSubmitButton
          onCancel={settings.cancelDisableTwoFactorAuth}
        >
          <VerificationCodeForm
            processing={settings.oTwoFactorAuthConfirmationBusy}
            onSubmit={settings.confirmDisableTwoFactorAuth}
            onCancel={settings.cancelDisableTwoFactorAuth}
          />
        </ConfirmModal>
      )}
    </>
  )
})
