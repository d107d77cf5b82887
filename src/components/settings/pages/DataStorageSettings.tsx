/*
 * Lays out the controls for synchronizing, deleting, storing and backing up data, nearly all of
 * them disabled. The one that acts is the last button, which calls `requestReindexing` of the
 * session's communication store. The disabled sliders and fields get fixed values or none and no
 * change handlers, so nothing here reads or writes a setting.
 */
import { observer } from 'mobx-react-lite'
import { useSession } from '../../contexts'
import { Button, ButtonTheme } from '../../UI/Button/Button'
import { CustomSlider } from '../../UI/CustomSlider/CustomSlider'
import { Input } from '../../UI/Input/Input'
import { useTranslation } from '../../UI/use-translation'
import styles from './pages.module.css'
import { StorageLocation } from './StorageLocation'
import { StoragePeriod } from './StoragePeriod'
import { Title } from './Title'

/**
 * The order gives the slider its positions, 0 to 4, so `one_year` puts the handle at 3. Each entry
 * is also the end of a `buttons.` translation key; a new age needs such a text.
 */
const AGES = ['one_day', 'one_week', 'one_month', 'one_year', 'never'] as const

/** What the device keeps. Only the search index can be renewed so far; the rest shows what is to come. */
export const DataStorageSettings = observer(function DataStorageSettings() {
  const t = useTranslation()
  // Taken off the store and handed to the button as it is, so it has to work without being called
  // on the store.
  const { requestReindexing } = useSession().communicationStore
  // Built while rendering, not once for the module, because the labels come from `t`. The keys are
  // the positions in `AGES`.
  const ageMarks = Object.fromEntries(AGES.map((age, i) => [i, t(`buttons.${age}`)]))
  return (
    <>
      <p className={styles.text}>{t('content.descriptions.panel_in_progress')}</p>
      <Title first>{t('content.labels.qmails_and_files')}</Title>
      <StoragePeriod name="synchronization" />
      <div className={styles.buttons}>
        <Button theme={ButtonTheme.Secondary} disabled>
          {t('buttons.synchronization')}
        </Button>
      </div>
      <Title>{t('content.labels.data_deletion')}</Title>
      <Title secondary>{t('content.labels.automatic_data_deletion_older_than')}</Title>
      <CustomSlider
        label={t('content.labels.automatic_data_deletion_older_than')}
        max={AGES.length - 1}
        marks={ageMarks}
        value={AGES.indexOf('one_year')}
        disabled
      />
      <StoragePeriod name="deletion" />
      <div className={styles.buttons}>
        <Button theme={ButtonTheme.Secondary} disabled>
          {t('buttons.data_deletion')}
        </Button>
      </div>
      <Title>{t('content.labels.quorl_storage')}</Title>
      <StorageLocation disabled />
      <Title>{t('content.labels.quorl_backup')}</Title>
      <Input
        name="backupLocation"
        label={t('forms.labels.backup_location')}
        placeholder={t('forms.labels.select_folder_on_different_drive')}
        disabled
      />
      <div className={styles.buttons}>
        <Button theme={ButtonTheme.Secondary} disabled>
          {t('buttons.backup')}
        </Button>
        <Button onClick={requestReindexing}>{t('buttons.reorganization_of_databases')}</Button>
      </div>
    </>
  )
})
