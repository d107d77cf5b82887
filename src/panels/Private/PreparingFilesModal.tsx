/*
 * Shows a loader while the message being sent asks for one, and offers no answer, since the dialog
 * goes when the sending state changes.
 */
import { observer } from 'mobx-react-lite'
import { useSession } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { Loader } from 'src/components/UI/Loader/Loader'
import { useTranslation } from 'src/components/UI/use-translation'
import type { SessionStore } from 'src/stores/session/session-store'
import styles from './Private.module.css'

/** A message is large enough for people to wonder why nothing happens. */
export function isPreparingFiles({ communicationStore }: SessionStore): boolean {
  // Both flags have to be set. With no message being sent, the optional chain gives undefined and
  // the result is false.
  const sending = communicationStore.oSendingMessage
  return Boolean(sending?.showLoader && sending.showInfo)
}

export const PreparingFilesModal = observer(function PreparingFilesModal() {
  const t = useTranslation()
  if (!isPreparingFiles(useSession())) return null
  return (
    <ConfirmModal title={t('content.descriptions.files_preparing')}>
      <Loader transparent className={styles.loader} />
    </ConfirmModal>
  )
})
