/*
 * Puts the device list on a page and lays a warning over it while the store's `oShowLocationWarn`
 * is set. Confirming calls `closeShowLocationWarn`; the list is drawn either way.
 */
import { observer } from 'mobx-react-lite'
import { useDevices } from '../contexts'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../UI/use-translation'
import { DevicesList } from './DevicesList'

/** The page of the main menu. */
export const DevicesSettings = observer(function DevicesSettings() {
  const t = useTranslation()
  const { oShowLocationWarn, closeShowLocationWarn } = useDevices()
  return (
    <>
      {oShowLocationWarn && (
        <ConfirmModal warning description={t('modal.geolocation_not_possible')} onConfirm={closeShowLocationWarn} />
      )}
      <DevicesList />
    </>
  )
})
