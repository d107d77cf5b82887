import { ConfirmControls } from 'src/components/UI/ConfirmControls/ConfirmControls'
import { useTranslation } from 'src/components/UI/use-translation'
import styles from './MessageAccessRequest.module.css'

/** Somebody may write to the user only once the user agrees; there is no refusal. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function MessageAccessRequest({ isGranted, onConfirm }: { isGranted: boolean; onConfirm: () => void }) {
  const t = useTranslation()
  if (isGranted) return <p className={styles.granted}>{t('content.descriptions.connection_event_access_granted')}</p>
  return (
    <div className={styles.request}>
      <p>{t('content.descriptions.com_access_requested')}</p>
      <ConfirmControls nativeSubmit={false} onSubmit={onConfirm} className={styles.controls} />
    </div>
  )
}
