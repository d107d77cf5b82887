import { observer } from 'mobx-react-lite'
import { useDevices } from '../contexts'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../UI/use-translation'
import { DevicesList } from './DevicesList'

/** The account has no room for this device: another one has to go, or the sign-in ends. */
export const RemoveDevicePrompt = observer(function RemoveDevicePrompt() {
  const t = useTranslation()
  const { closeRemoveDeviceModal } = useDevices()
  return (
    <ConfirmModal
      title={t('content.descriptions.remove_device_continue')}
      hideSubmitButton
      nonClickableOverlay
      onCancel={closeRemoveDeviceModal}
    >
      <DevicesList removeOnly />
    </ConfirmModal>
  )
})
