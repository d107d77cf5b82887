/*
 * Tells somebody on a phone about a new version in a modal with a single button, and remembers the
 * version once that is confirmed.
 */
import { observer } from 'mobx-react-lite'
import { useRoot } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'

export const StoreNotice = observer(function StoreNotice() {
  const t = useTranslation()
  const { updatesStore, settingsStore } = useRoot()
  const { oUpdate } = updatesStore
  // Storing the version is also what closes the notice: announcesUpdate then finds informedVersion
  // equal to the update's version and returns false, until an update with another version comes.
  const confirm = () => oUpdate && settingsStore.setUpdateInformedVersion(oUpdate.version)
  return (
    <ConfirmModal
      comesByItself
      nonClickableOverlay
      hideCancelButton
      description={t('content.descriptions.android_update_message')}
      onConfirm={confirm}
    />
  )
})
