/*
 * Shows the storage location and the share of space to use, both with fixed values. `disabled` is
 * passed on to the input and the slider; neither has a change handler.
 */
import { CustomSlider } from '../../UI/CustomSlider/CustomSlider'
import { Input } from '../../UI/Input/Input'
import { useTranslation } from '../../UI/use-translation'
import styles from './pages.module.css'
import { Title } from './Title'

/**
 * Positions 0 to 7 on the slider. `indexOf('80%')` gives 6, so that entry has to stay in the list;
 * without it the position would be -1.
 */
const SHARES = ['20%', '30%', '40%', '50%', '60%', '70%', '80%', '90%']
const SHARE_MARKS = Object.fromEntries(SHARES.map((share, i) => [i, share]))

/** Where the device keeps messages and files, and how much room they may take. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function StorageLocation({ disabled }: { disabled?: boolean }) {
  const t = useTranslation()
  return (
    <>
      <p className={styles.text}>{t('content.labels.available')} - MB / - GB</p>
      <Input name="storageLocation" label={t('forms.labels.storage_location')} value=" " disabled={disabled} />
      <Title secondary>{t('content.labels.usable_data_storage')}</Title>
      <CustomSlider
        label={t('content.labels.usable_data_storage')}
        max={SHARES.length - 1}
        marks={SHARE_MARKS}
        value={SHARES.indexOf('80%')}
        disabled={disabled}
      />
    </>
  )
}
