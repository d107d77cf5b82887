/*
 * Draws a section with one `DeviceRow` for each device, in the given order. A missing or empty
 * title leaves out the heading, while an empty list of devices still gives the section.
 */
import type { Device } from 'src/storage/records'
import { DeviceRow } from '../DeviceRow/DeviceRow'
import { classNames } from '../../UI/class-names'
import styles from './DevicesRows.module.css'

type Props = { title?: string; devices: readonly Device[]; className?: string }

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function DevicesRows({ title, devices, className }: Props) {
  return (
    <section className={classNames(styles.devices, className)}>
      {title && <h3 className={styles.title}>{title}</h3>}
      <ul>
        {devices.map(device => (
          <DeviceRow key={device.deviceId} deviceData={device} />
        ))}
      </ul>
    </section>
  )
}
