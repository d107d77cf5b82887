import { Icon } from 'src/components/UI/Icon/Icon'
import { OS_ICONS, OsName } from 'src/core/device/device-facts'
import { Environment } from 'src/core/environment/environment'
import styles from './PlatformsIcons.module.css'

/** Where the app runs: this device's system, or all of them where it is unknown. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function PlatformsIcons() {
  const { os } = Environment
  const icons = os === OsName.Unknown ? Object.values(OS_ICONS) : [OS_ICONS[os]]
  return (
    <div className={styles.icons}>
      {icons.map(icon => (
        <Icon key={icon} name={icon} size={40} />
      ))}
    </div>
  )
}
