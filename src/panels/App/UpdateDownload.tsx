import { observer } from 'mobx-react-lite'
import { useRoot } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { ErrorMessage } from 'src/components/UI/ErrorMessage/ErrorMessage'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { useTranslation } from 'src/components/UI/use-translation'
import styles from './UpdateDownload.module.css'

/** Only the desktop app downloads its versions by itself. */
export const UpdateDownload = observer(function UpdateDownload() {
  const t = useTranslation()
  const { oUpdate, oDownloadProgress, oError, acceptUpdate } = useRoot().updatesStore
  return (
    <>
      <div className={styles.header}>
        <span>{t('content.descriptions.downloading_update')}</span>
        <span>{oUpdate?.version}</span>
      </div>
      <ProgressBar progress={oDownloadProgress?.percent ?? 0} />
      {oError && (
        <div className={styles.error}>
          <ErrorMessage message="content.descriptions.update_error" />
          <Button icon="refresh" label={t('buttons.try_again')} onClick={() => void acceptUpdate()} />
        </div>
      )}
    </>
  )
})
