/*
 * Draws one device as a list row: icon with online state, name or rename field, place and last
 * contact. It keeps no state of its own; the list around it says whether the device is online or
 * being renamed and hears of a new name through callbacks. Time zone and clock format come from
 * the session, so a row needs one around it.
 */
import { labelled } from 'src/core/language/i18n'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { translateCountry } from 'src/core/places/country-names'
import { getDeviceIcon } from 'src/core/device/device-icons'
import { formatDateTime } from 'src/core/language/formatters'
import type { Device } from 'src/storage/records'
import { isFavorite } from 'src/stores/devices/device-roles'
import { EntriesEditor } from '../contacts/ContactBooksManager/EntriesEditor/EntriesEditor'
import { useSession } from '../contexts'
import { ListItem } from '../contacts/ListItem/ListItem'
import { Avatar } from '../UI/Avatar/Avatar'
import { Icon } from '../UI/Icon/Icon'
import text from '../UI/theme/text.module.css'
import { useTranslation } from '../UI/use-translation'
import styles from './devices.module.css'

/**
 * `DeviceNameEditor` keeps a limit of the same size for itself, so a change here doesn't reach it.
 */
const MIN_NAME_LENGTH = 2

type Props = {
  device: Device
  isOnline: boolean
  /** Shows a field in place of the name. */
  isRenaming?: boolean
  /**
   * Gets the name trimmed. Without this callback the name stays plain text even while `isRenaming`
   * is set, though the row's right end is hidden all the same.
   */
  onRenamed?: (name: string) => void
  onCancelRenaming?: () => void
  /** Where devices are chosen: a click chooses, and the chosen ones are highlighted. */
  onClick?: () => void
  /**
   * Also tells the pressed state, but just together with `onClick`; a row without it passes
   * `undefined` there.
   */
  active?: boolean
  /** In place of when it was last online. */
  note?: ReactNode
  /** At the row's right end. */
  children?: ReactNode
}

/** One device of the user's list. */
export const DeviceItem = observer(function DeviceItem(props: Props) {
  const { device, isOnline, active, onClick, onRenamed } = props
  const t = useTranslation()
  const { oTimezone, oUse24HourTime } = useSession().userSettingsStore
  const isPreferred = isFavorite(device)
  // A favorite counts as copying even with `isSyncEnabled` off. Blocking wins in the badge: a
  // blocked device that also copies gets the `blocked` icon.
  const copies = device.isSyncEnabled || isPreferred
  // Appears where `note` is null or undefined; an empty string as a note would still take its
  // place.
  const lastOnline = formatDateTime({
    timestamp: device.lastOnlineCheck,
    timezone: oTimezone,
    use24Hours: oUse24HourTime,
    date: true,
    time: true,
    seconds: true,
  })
  // A country without a translation falls back to the text for "unknown", while an empty city is
  // dropped, so no comma is left hanging: no country and the city Kiel give "unknown, Kiel".
  return (
    <li aria-label={device.name}>
      <ListItem
        className={onClick ? undefined : styles.row}
        label={device.name}
        active={active}
        pressed={onClick && Boolean(active)}
        onClick={onClick}
        leftContent={
          <Avatar
            size={52}
            icon={getDeviceIcon(device)}
            forcedOnlineStatus={isOnline}
            bottomLeftContent={
              (device.isBlocked || copies) && <Icon name={device.isBlocked ? 'blocked' : 'syncDevice'} size={16} />
            }
          />
        }
        centerTopContent={
          props.isRenaming && onRenamed ? (
            <EntriesEditor
              editorName="deviceNameEditor"
              label={t('buttons.rename')}
              minLength={MIN_NAME_LENGTH}
              initialName={device.name}
              onConfirm={name => onRenamed(name.trim())}
              onCancel={props.onCancelRenaming}
            />
          ) : (
            <div className={styles.name}>
              {isPreferred && <Icon name="star" size={16} />}
              <span className={text.cut}>{device.name}</span>
            </div>
          )
        }
        centerMiddleContent={
          <div className={text.cut}>
            {[translateCountry(device.country) || t('content.labels.unknown'), device.city].filter(Boolean).join(', ')}
          </div>
        }
        centerBottomContent={
          <div>{props.note ?? labelled(t('content.descriptions.last_online_check'), lastOnline)}</div>
        }
        rightContent={!props.isRenaming && props.children}
      />
    </li>
  )
})
