/*
 * Asks whether to end one session or all of them, lists what that does to the data on the device,
 * and then ends them. The list is worked out at each render from the sessions that would end, so
 * it changes with the choice of the radio buttons.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Environment } from 'src/core/environment/environment'
import { findLosses } from 'src/stores/losses'
import { webLogins } from 'src/stores/web-apps/web-logins'
import { useRoot } from '../../contexts'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { RadioButtonGroup } from '../../UI/RadioButton/RadioButtonGroup'
import { useTranslation } from '../../UI/use-translation'
import { describeGuests, describeLosses } from './losses-text'

const CHOICES = [
  { id: 'logout_this', label: 'forms.options.logout_this', value: 'LogoutThis' },
  { id: 'logout_all', label: 'forms.options.logout_all', value: 'LogoutAll' },
]

/** Says what becomes of messages, files and other logins on this device. */
export const LogoutDialog = observer(function LogoutDialog({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  const { sessionsStore, closeMainMenu } = useRoot()
  const [choice, setChoice] = useState('LogoutThis')
  const { cActiveSession: session, cHasSingleSession: isSingle, oSessions } = sessionsStore
  // Without an active session there is nothing to end. The return stands below the hooks, which
  // must run at each render.
  if (!session) return null
  // A single session counts as all: no choice is offered, and it ends through removeAllSessions.
  const isAll = isSingle || choice === 'LogoutAll'
  const ending = isAll ? [...oSessions.values()] : [session]
  const losses = findLosses(ending)
  // One session that isn't a guest's is enough for this line; guests alone don't bring it.
  const isKept = !Environment.isWeb && ending.some(({ isGuest }) => !isGuest)
  // A condition that doesn't hold leaves false in the list, which is filtered out before the text
  // is put together. The order here is the order in which the lines are handed on.
  const lines: (string | false)[] = [
    Environment.isWeb && t('content.descriptions.leave_browser'),
    losses.uncopied !== '' && t('content.descriptions.delete_before_copied', { devices: losses.uncopied }),
    isKept && t('content.descriptions.leave_stored'),
    ...describeGuests(t, ending),
    webLogins.outlast(isAll) && t('content.descriptions.leave_web_apps'),
    losses.waiting > 0 && t('content.descriptions.leave_waiting', { count: losses.waiting }),
  ]
  const logOut = () => {
    // Who isn't back yet since the start would open in place of the sign-in form.
    void (isAll ? sessionsStore.removeAllSessions() : sessionsStore.removeSession(session.userId))
    // The menu closes at once, without waiting for the removal to finish.
    closeMainMenu()
  }
  return (
    <ConfirmModal
      warning
      title={t(isSingle ? 'headers.dialogs.want_to_logout' : 'headers.dialogs.log_out_request_new')}
      description={describeLosses(t, losses, ...lines.filter(line => line !== false))}
      onCancel={onClose}
      onConfirm={logOut}
    >
      {!isSingle && <RadioButtonGroup name="logout" items={CHOICES} value={choice} onChange={setChoice} />}
    </ConfirmModal>
  )
})
