import { DatePicker } from '../../UI/DatePicker/DatePicker'
import { useTranslation } from '../../UI/use-translation'
import styles from './pages.module.css'

/** From which day to which one; can't be chosen yet. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function StoragePeriod({ name }: { name: string }) {
  const t = useTranslation()
  return (
    <div className={styles.period}>
      <DatePicker name={`${name}-startDate`} label={t('forms.labels.start_date')} disabled />
      <DatePicker name={`${name}-endDate`} label={t('forms.labels.end_date')} disabled />
    </div>
  )
}
