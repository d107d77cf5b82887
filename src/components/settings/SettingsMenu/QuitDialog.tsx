/*
 * Asks before the app quits and names what would be lost. The lines come from the losses of all
 * sessions plus a general note, which is left out when the only session is a guest's. Confirming
 * closes the menu and quits; cancelling only calls `onClose`.
 */
import { observer } from 'mobx-react-lite'
import { findLosses } from 'src/stores/losses'
import { useRoot } from '../../contexts'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../../UI/use-translation'
import { describeGuests, describeLosses } from './losses-text'

export const QuitDialog = observer(function QuitDialog({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  const { sessionsStore, closeMainMenu, quitApp } = useRoot()
  // A guest's session ends with the app: nothing waits for them.
  const isOnlyGuest = sessionsStore.cHasSingleSession && sessionsStore.cActiveSession?.isGuest
  // The menu closes without waiting for `quitApp`. A rejection is swallowed here, so it neither
  // surfaces as unhandled nor reaches the user.
  const quit = () => {
    closeMainMenu()
    quitApp().catch(() => undefined)
  }
  return (
    <ConfirmModal
      warning
      comesByItself={false} // the window's own button may have been pressed
      title={t('headers.dialogs.quit_request')}
      description={describeLosses(
        t,
        findLosses(sessionsStore.oSessions.values()),
        ...(isOnlyGuest ? [] : [t('content.descriptions.quit_app_description')]),
        ...describeGuests(t, sessionsStore.oSessions.values()),
      )}
      onCancel={onClose}
      onConfirm={quit}
    />
  )
})
