/*
 * Draws a device as a plain entry of icon and name; it renders an `li`, so it belongs inside a
 * list like the one in `DevicesRows`.
 */
import { getDeviceIcon } from 'src/core/device/device-icons'
import type { Device } from 'src/storage/records'
import { Icon } from '../../UI/Icon/Icon'
import text from '../../UI/theme/text.module.css'
import styles from './DeviceRow.module.css'

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function DeviceRow({ deviceData }: { deviceData: Device }) {
  return (
    <li className={styles.row}>
      <Icon name={getDeviceIcon(deviceData)} />
      <span className={text.cut}>{deviceData.name}</span>
    </li>
  )
}
