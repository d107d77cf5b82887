/*
 * Shows the dialog for the device action that is pending in the devices store, and nothing while
 * there is none. A step that `describeStep` has a text for becomes a warning to confirm; one
 * without a text gets the form for the mailed code. Both dialogs go back to the store through
 * `confirmDeviceAction` and `closeDeviceAction`.
 */
import { observer } from 'mobx-react-lite'
import { useDevices } from '../contexts'
import { VerificationCodeForm } from '../forms/VerificationCodeForm'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../UI/use-translation'
import { describeStep } from './device-menu'

/** Asks before a device is changed, or for the code that was mailed to confirm it. */
export const DeviceActionModal = observer(function DeviceActionModal() {
  const t = useTranslation()
  const { oDevices, oDeviceAction, oProcessing, confirmDeviceAction, closeDeviceAction } = useDevices()
  if (!oDeviceAction) return null
  const { type, deviceId } = oDeviceAction
  // A device that is no longer in the map arrives as `undefined`; `describeStep` then treats it as
  // no favorite and gives the ordinary warning.
  const step = describeStep(type, oDevices.get(deviceId))
  if (step) {
    return (
      <ConfirmModal
        warning
        description={t(step.text)}
        hideSubmitButton={step.refused}
        onCancel={closeDeviceAction}
        onConfirm={step.refused ? undefined : () => void confirmDeviceAction()}
      />
    )
  }
  return (
    <ConfirmModal title={t('content.labels.confirmation_required')} description={t('content.descriptions.check_email')}>
      <VerificationCodeForm processing={oProcessing} onCancel={closeDeviceAction} onSubmit={confirmDeviceAction} />
    </ConfirmModal>
  )
})
