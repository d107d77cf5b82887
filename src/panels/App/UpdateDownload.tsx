/*
 * Shows the version being downloaded, how far it has come, and an error if there is one. It only
 * reads the updates store; trying again or putting off is left to the buttons of the UpdateScreen
 * around it.
 */
import { observer } from 'mobx-react-lite'
import { useRoot } from 'src/components/contexts'
import { ErrorMessage } from 'src/components/UI/ErrorMessage/ErrorMessage'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { useTranslation } from 'src/components/UI/use-translation'
import styles from './UpdateDownload.module.css'

/** Only the desktop app downloads its versions by itself. */
export const UpdateDownload = observer(function UpdateDownload() {
  const t = useTranslation()
  // Before the first progress report there is no percent, and the bar stands at 0.
  const { oUpdate, oDownloadProgress, oError } = useRoot().updatesStore
  return (
    <>
      <div className={styles.header}>
        <span>{t('content.descriptions.downloading_update')}</span>
        <span>{oUpdate?.version}</span>
      </div>
      <ProgressBar progress={oDownloadProgress?.percent ?? 0} />
      {oError && <ErrorMessage message="content.descriptions.update_error" />}
    </>
  )
})
