/*
 * Shows the panel for an exchange server as a preview. Every control is disabled and has a fixed
 * value, so the page needs no store and no change handlers. The texts come from `t`, and the
 * storage part is the same `StorageLocation` that the data storage page uses.
 */
import { capitalize } from 'src/core/environment/environment'
import { Select } from '../../UI/Select/Select'
import { Toggle } from '../../UI/Switcher/Toggle'
import { useTranslation } from '../../UI/use-translation'
import styles from './pages.module.css'
import { StorageLocation } from './StorageLocation'
import { Title } from './Title'

/**
 * The days 1 to 30: index 0 gives '1', index 29 gives '30'. Values are strings, as is the fixed
 * choice "2", which has to match one of them.
 */
const RESEND_DAYS_OPTIONS = Array.from({ length: 30 }, (_, i) => ({ label: String(i + 1), value: String(i + 1) }))

/** A company's own device that passes its messages on; it can't be switched on yet. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ExchangeServerSettings() {
  const t = useTranslation()
  return (
    <>
      <p className={styles.text}>{t('content.descriptions.panel_in_progress')}</p>
      <Title first>{capitalize(t('content.labels.exchange_server'))}</Title>
      <Toggle
        name="activateExchangeServer"
        label={t('content.labels.activate_exchange_server')}
        labelFirst
        value={false}
        disabled
      />
      <p className={styles.text}>{t('content.descriptions.activate_exchange_server')}</p>
      <StorageLocation disabled />
      <div className={styles.period}>
        <span>{t('content.labels.resend_quorl_content_max')}</span>
        <Select
          name="resendQuorlContentMax"
          label={t('forms.labels.days')}
          options={RESEND_DAYS_OPTIONS}
          value="2"
          disabled
        />
      </div>
    </>
  )
}
