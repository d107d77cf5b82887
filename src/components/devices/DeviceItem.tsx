import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { formatDateTime } from 'src/core/formatters'
import type { Device } from 'src/storage/records'
import { isFavorite } from 'src/stores/devices/device-roles'
import { useSession } from '../contexts'
import { Avatar } from '../UI/Avatar/Avatar'
import { Icon } from '../UI/Icon/Icon'
import text from '../UI/theme/text.module.css'
import { useTranslation } from '../UI/use-translation'
import { getDeviceIcon } from './device-menu'
import { DeviceNameEditor } from './DeviceNameEditor'
import styles from './devices.module.css'

type Props = {
  device: Device
  isOnline: boolean
  /** Shows a field in place of the name. */
  isRenaming?: boolean
  onRenamed: (name: string) => void
  onCancelRenaming: () => void
  /** At the row's right end. */
  children?: ReactNode
}

/** One device of the user's list. */
export const DeviceItem = observer(function DeviceItem(props: Props) {
  const { device, isOnline } = props
  const t = useTranslation()
  const { oTimezone, oUse24HourTime } = useSession().userSettingsStore
  const isPreferred = isFavorite(device)
  const copies = device.isSyncEnabled || isPreferred
  const lastOnline = formatDateTime({
    timestamp: device.lastOnlineCheck,
    timezone: oTimezone,
    use24Hours: oUse24HourTime,
    date: true,
    time: true,
    seconds: true,
  })
  return (
    <li className={styles.row} aria-label={device.name}>
      <Avatar
        size={52}
        icon={getDeviceIcon(device)}
        forcedOnlineStatus={isOnline}
        bottomLeftContent={
          (device.isBlocked || copies) && <Icon name={device.isBlocked ? 'blocked' : 'syncDevice'} size={16} />
        }
      />
      <div className={styles.facts}>
        {props.isRenaming ? (
          <DeviceNameEditor name={device.name} onConfirm={props.onRenamed} onCancel={props.onCancelRenaming} />
        ) : (
          <div className={styles.name}>
            {isPreferred && <Icon name="star" size={16} />}
            <span className={text.cut}>{device.name}</span>
          </div>
        )}
        <div className={text.cut}>
          {[device.country || t('content.labels.unknown'), device.city].filter(Boolean).join(', ')}
        </div>
        <div>
          {t('content.descriptions.last_online_check')}: {lastOnline}
        </div>
      </div>
      {!props.isRenaming && props.children}
    </li>
  )
})
