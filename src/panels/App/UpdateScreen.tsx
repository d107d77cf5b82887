import { observer } from 'mobx-react-lite'
import { useRoot } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { ErrorMessage } from 'src/components/UI/ErrorMessage/ErrorMessage'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { useTranslation } from 'src/components/UI/use-translation'
import { AppUpdateType } from 'src/stores/updates-store'
import styles from './UpdateScreen.module.css'

export const UpdateScreen = observer(function UpdateScreen() {
  const t = useTranslation()
  const { oUpdate, oUpdateAccepted, oShowPreinstallMessage, oDownloadProgress, oError, acceptUpdate } =
    useRoot().updatesStore
  if (!oUpdate || oUpdate.type === AppUpdateType.Silent) return null
  const accept = () => void acceptUpdate()
  return (
    <ConfirmModal
      comesByItself
      warning
      nonClickableOverlay
      hideCancelButton
      onConfirm={oUpdateAccepted ? undefined : accept}
    >
      {!oUpdateAccepted ? (
        <p className={styles.text}>
          {t('content.descriptions.mandatory_update')}
          <span className={styles.version}>{oUpdate.version}</span>
        </p>
      ) : oShowPreinstallMessage ? (
        <p className={styles.text}>{t('content.descriptions.preinstall_message')}</p>
      ) : (
        <>
          <div className={styles.header}>
            <span>{t('content.descriptions.downloading_update')}</span>
            <span>{oUpdate.version}</span>
          </div>
          <ProgressBar progress={oDownloadProgress?.percent ?? 0} />
          {oError && (
            <div className={styles.error}>
              <ErrorMessage message="content.descriptions.update_error" />
              <Button icon="refresh" label={t('buttons.try_again')} onClick={accept} />
            </div>
          )}
        </>
      )}
    </ConfirmModal>
  )
})
