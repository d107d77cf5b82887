/*
 * Lists facts about the running device in a block that can be unfolded. Each entry of `ROWS` pairs
 * a label with a function that reads its value while the component draws. Country and city come
 * from the `device` record, the rest from the browser and `Environment`, so the record has to be
 * that of the device in use, or the rows would mix two devices.
 */
import { labelled } from 'src/core/language/i18n'
import { observer } from 'mobx-react-lite'
import { useSyncExternalStore } from 'react'
import { translateCountry } from 'src/core/places/country-names'
import { capitalize, Environment } from 'src/core/environment/environment'
import type { TextKey } from 'src/core/language/i18n'
import type { Device } from 'src/storage/records'
import { Icon } from '../UI/Icon/Icon'
import { type Translate, useTranslation } from '../UI/use-translation'
import styles from './devices.module.css'

type Facts = { device: Device; viewport: string; t: Translate }

/**
 * The label is also the React key of its row, so it may occur once. The viewport row puts window
 * before screen, as in "1280 x 720 (1920 x 1080)".
 */
const ROWS: [label: TextKey, read: (facts: Facts) => string][] = [
  ['content.descriptions.os', () => `${Environment.os} ${Environment.osVersion}`],
  ['content.descriptions.client', ({ t }) => (Environment.isWeb ? 'Web' : t('content.descriptions.application'))],
  ['content.labels.device_type', () => capitalize(Environment.kind)],
  ['content.descriptions.viewport', ({ viewport }) => `${viewport} (${screen.width} x ${screen.height})`],
  ['content.descriptions.dpp', () => `${devicePixelRatio.toFixed(1)} dppx`],
  ['content.descriptions.language', () => navigator.language],
  ['content.descriptions.timezone', () => Intl.DateTimeFormat().resolvedOptions().timeZone],
  ['content.descriptions.country', ({ device, t }) => translateCountry(device.country) || t('content.labels.unknown')],
  ['content.descriptions.city', ({ device, t }) => device.city || t('content.labels.unknown')],
]

/**
 * Stands outside the component to stay the same function; a new one in each drawing would make
 * React subscribe again every time.
 */
function watchSize(listener: () => void) {
  window.addEventListener('resize', listener)
  return () => window.removeEventListener('resize', listener)
}

/** What support asks for first. */
export const SystemInformation = observer(function SystemInformation({ device }: { device: Device }) {
  const t = useTranslation()
  // React compares snapshots by identity, so a string suits: equal sizes are equal, where a fresh
  // object would differ on each read.
  const viewport = useSyncExternalStore(watchSize, () => `${innerWidth} x ${innerHeight}`)
  return (
    <details className={styles.information}>
      <summary>
        {t('content.labels.system_info')}
        <Icon name="arrowDown" size={16} />
      </summary>
      <dl>
        {ROWS.map(([label, read]) => (
          <div key={label}>
            <dt>{labelled(t(label))}</dt>
            <dd>{read({ device, viewport, t })}</dd>
          </div>
        ))}
      </dl>
    </details>
  )
})
