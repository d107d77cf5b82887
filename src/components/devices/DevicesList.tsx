/*
 * Shows the user's devices in titled groups and calls the store's `getDevices` on mounting.
 * Devices, online ids and the pending action live in the devices store, and the rows read them
 * from there. Choosing an action hands its type and the device's id to `updateDeviceAction`; a
 * pending rename turns the row with that id into a field, which reports back through
 * `confirmDeviceAction`. With `removeOnly`, a delete button replaces each row's menu.
 */
import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { NotificationStatus } from 'src/core/device/device-facts'
import { Environment } from 'src/core/environment/environment'
import type { Device } from 'src/storage/records'
import { DeviceAction } from 'src/stores/devices/device-actions'
import { DeviceGroup, getGroup } from 'src/stores/devices/device-roles'
import { useDevices } from '../contexts'
import { Title } from '../settings/pages/Title'
import { ActionButton } from '../UI/ActionButton/ActionButton'
import { IconButton } from '../UI/IconButton/IconButton'
import { PopupActions } from '../UI/PopupActions/PopupActions'
import { OverlayLoader } from '../UI/Preloader/Preloader'
import { Toggle } from '../UI/Switcher/Toggle'
import { type Translate, useTranslation } from '../UI/use-translation'
import { listDeviceActions } from './device-menu'
import { DeviceItem } from './DeviceItem'
import styles from './devices.module.css'
import { SystemInformation } from './SystemInformation'

/**
 * Functions instead of finished texts, because the translation is at hand only while a component
 * draws. The `Record` type makes the compiler ask for a title when a group is added.
 */
const TITLES: Record<DeviceGroup, (t: Translate) => string> = {
  [DeviceGroup.Self]: t => t('content.labels.this_device'),
  [DeviceGroup.Exchange]: t => `QUORL ${t('content.labels.exchange_server')}`,
  [DeviceGroup.Normal]: t => t('content.labels.app_devices'),
  [DeviceGroup.Web]: t => t('content.labels.browser_device'),
}

/** The user's devices. `removeOnly`: for somebody who has to give one up. */
export const DevicesList = observer(function DevicesList({ removeOnly }: { removeOnly?: boolean }) {
  const t = useTranslation()
  const store = useDevices()
  const { oDevices, oOnlineDevices, oProcessing, oDeviceAction, getDevices } = store
  // Leaving the list closes a pending rename, since its field disappears with the rows. Other
  // pending actions are left as they are; their dialog isn't drawn here.
  useEffect(() => {
    void getDevices()
    return () => {
      // Read from the store at this moment: the effect doesn't run again when the action changes,
      // so the `oDeviceAction` from the drawing would be an outdated one.
      if (store.oDeviceAction?.type === DeviceAction.Rename) store.closeDeviceAction()
    }
  }, [store, getDevices])

  // Sections follow the order of the values in `DeviceGroup`, and devices keep the order of the
  // map. Groups without devices drop out, so `devices[0]` exists wherever `OwnDevice` is drawn.
  const groups = Object.values(DeviceGroup)
    .map(group => ({
      group,
      devices: [...oDevices.values()].filter(device => getGroup(device, Environment.deviceId) === group),
    }))
    .filter(({ devices }) => devices.length)
  // `index` counts the groups that are left after filtering, so the topmost title is marked as
  // first even if the groups before it were empty.
  return (
    <div className={styles.devices} aria-busy={oProcessing}>
      {groups.map(({ group, devices }, index) => (
        <section key={group}>
          <Title first={index === 0}>{TITLES[group](t)}</Title>
          <ul>
            {devices.map(device => (
              <DeviceItem
                key={device.deviceId}
                device={device}
                isOnline={oOnlineDevices.includes(device.deviceId)}
                isRenaming={oDeviceAction?.type === DeviceAction.Rename && oDeviceAction.deviceId === device.deviceId}
                onRenamed={name => void store.confirmDeviceAction(name)}
                onCancelRenaming={store.closeDeviceAction}
              >
                {removeOnly ? <RemoveButton device={device} /> : <Actions device={device} group={group} />}
              </DeviceItem>
            ))}
          </ul>
          {group === DeviceGroup.Self && <OwnDevice device={devices[0]} />}
        </section>
      ))}
      {oProcessing && (
        <div className={styles.loader}>
          <OverlayLoader />
        </div>
      )}
    </div>
  )
})

/**
 * A click hands over `RemoveWarning`, a step that `describeStep` has a question for. The button is
 * off while the store is busy.
 */
const RemoveButton = observer(function RemoveButton({ device }: { device: Device }) {
  const t = useTranslation()
  const { oProcessing, updateDeviceAction } = useDevices()
  return (
    <IconButton
      icon="trashcan"
      tooltipText={t('buttons.delete')}
      disabled={oProcessing}
      onClick={() => updateDeviceAction({ type: DeviceAction.RemoveWarning, deviceId: device.deviceId })}
    />
  )
})

/**
 * The exchange server has no menu. For the others the entries come from a function, so they are
 * listed when `PopupActions` calls it, from the device as it is in that drawing.
 */
const Actions = observer(function Actions({ device, group }: { device: Device; group: DeviceGroup }) {
  const t = useTranslation()
  const { updateDeviceAction } = useDevices()
  if (group === DeviceGroup.Exchange) return null
  return (
    <PopupActions className={styles.actions} openerTooltipText={t('buttons.more_options')}>
      {() =>
        listDeviceActions(device).map(({ text, icon, type }) => (
          <ActionButton key={type} icon={icon} onClick={() => updateDeviceAction({ type, deviceId: device.deviceId })}>
            {t(text)}
          </ActionButton>
        ))
      }
    </PopupActions>
  )
})

/** What only the device in use can tell and set. */
const OwnDevice = observer(function OwnDevice({ device }: { device: Device }) {
  const t = useTranslation()
  const { cReceiveNotification, updateNotificationStatus } = useDevices()
  const setNotifications = (isOn: boolean) =>
    void updateNotificationStatus(isOn ? NotificationStatus.AutoEnabled : NotificationStatus.ManualDisabled)
  // The switch for notifications is limited to the mobile app; the system information appears on
  // every platform.
  return (
    <>
      {Environment.isMobileApp && (
        <Toggle
          name="notificationStatus"
          label={t('forms.labels.update_notification_status')}
          labelFirst
          value={cReceiveNotification}
          onChange={setNotifications}
        />
      )}
      <SystemInformation device={device} />
    </>
  )
})
