/*
 * Lists the user's other devices, lets the online ones be ticked and turns the choice into jobs
 * that carry the contact books there. Ticks are kept as device ids in local state; what counts is
 * their overlap with the devices that are online at this render. Confirming passes those ids to
 * jobsManagerStore, which builds and saves the jobs, and then closes the dialog through
 * contactBooksManagerStore. On an untrusted device confirming is disabled and a warning takes its
 * place below the list.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { DeviceAction } from 'src/stores/devices/device-actions'
import { isFavorite } from 'src/stores/devices/device-roles'
import { useSession } from '../../../contexts'
import { DeviceItem } from '../../../devices/DeviceItem'
import { ConfirmModal } from '../../../UI/ConfirmModal/ConfirmModal'
import { LinkButton } from '../../../UI/LinkButton/LinkButton'
import { useTranslation } from '../../../UI/use-translation'
import styles from './SyncContactBooksModal.module.css'

/** Sends all contact books to devices of the user's choice; only from a device that the user trusts. */
export const SyncContactBooksModal = observer(function SyncContactBooksModal() {
  const t = useTranslation()
  const { contactBooksManagerStore, devicesStore, jobsManagerStore } = useSession()
  const [chosenIds, setChosenIds] = useState<readonly string[]>([])
  // Has to stay below the hooks, since React needs the same hooks in the same order on each
  // render.
  if (!devicesStore) return null
  const { cCurrentDevice: current, oDevices, oOnlineDevices } = devicesStore
  // Either enabled sync or the favorite role is enough. Without a current device the answer is no,
  // and the link for activating sync is left out too.
  const isTrusted = current !== null && (current.isSyncEnabled || isFavorite(current))
  // Later they would replace what has been changed there meanwhile.
  const chosen = chosenIds.filter(id => oOnlineDevices.includes(id))
  // Works on chosenIds, not on chosen, so a tick outlasts a lost connection: with a and b ticked
  // and b offline, chosen is [a], and it is [a, b] again once b is back.
  const toggle = (id: string) =>
    setChosenIds(chosenIds.includes(id) ? chosenIds.filter(other => other !== id) : [...chosenIds, id])
  const confirm = () => {
    // Also true when each ticked device has gone offline meanwhile; the dialog then stays open.
    if (!chosen.length) return
    const jobs = jobsManagerStore.getSyncContactBooksJobs(chosen)
    // Not awaited, so the dialog closes at once, whether or not the saving succeeds.
    jobsManagerStore.savePendingJobs(jobs).catch(() => undefined) // the database has reported it
    contactBooksManagerStore.closeSync()
  }
  return (
    <ConfirmModal
      title={t('content.descriptions.select_sync_devices')}
      description={t('content.descriptions.contact_books_synced')}
      noSidePaddings
      disabled={!isTrusted}
      onConfirm={confirm}
      onCancel={contactBooksManagerStore.closeSync}
    >
      <ul>
        {[...oDevices.values()]
          .filter(device => device !== current)
          .map(device => (
            <DeviceItem
              key={device.deviceId}
              device={device}
              isOnline={oOnlineDevices.includes(device.deviceId)}
              active={chosen.includes(device.deviceId)}
              onClick={oOnlineDevices.includes(device.deviceId) ? () => toggle(device.deviceId) : undefined}
            />
          ))}
      </ul>
      {!isTrusted && (
        <div className={styles.warning}>
          <p>{t('content.descriptions.not_trusted_device_for_sinc')}</p>
          {current && !current.isBlocked && (
            // A browser's menu has no page for devices.
            <LinkButton
              onClick={() =>
                devicesStore.updateDeviceAction({ type: DeviceAction.SyncConfirm, deviceId: current.deviceId })
              }
            >
              {t('buttons.activate_sync')}
            </LinkButton>
          )}
        </div>
      )}
    </ConfirmModal>
  )
})
