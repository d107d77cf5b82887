import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { findLosses, type Losses } from 'src/stores/losses'
import { useRoot } from '../../contexts'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { RadioButtonGroup } from '../../UI/RadioButton/RadioButtonGroup'
import { useTranslation } from '../../UI/use-translation'
import { describeLosses } from './losses-text'

const CHOICES = [
  { id: 'logout_this', label: 'forms.options.logout_this', value: 'LogoutThis' },
  { id: 'logout_all', label: 'forms.options.logout_all', value: 'LogoutAll' },
]

type Props = {
  singleSession: boolean
  /** What is lost with one session, or with all. */
  getLosses: (all: boolean) => Losses
  onCancel: () => void
  onConfirm: (all: boolean) => void
}

export const LogoutModal = observer(function LogoutModal({ singleSession, getLosses, onCancel, onConfirm }: Props) {
  const t = useTranslation()
  const [choice, setChoice] = useState('LogoutThis')
  const isAll = choice === 'LogoutAll'
  const losses = getLosses(isAll)
  const waiting = losses.waiting ? [t('content.descriptions.leave_waiting', { count: losses.waiting })] : []
  return (
    <ConfirmModal
      warning
      title={t(singleSession ? 'headers.dialogs.want_to_logout' : 'headers.dialogs.log_out_request_new')}
      description={describeLosses(t, losses, ...waiting)}
      onCancel={onCancel}
      onConfirm={() => onConfirm(isAll)}
    >
      {!singleSession && <RadioButtonGroup name="logout" items={CHOICES} value={choice} onChange={setChoice} />}
    </ConfirmModal>
  )
})

export const LogoutDialog = observer(function LogoutDialog({ onClose }: { onClose: () => void }) {
  const { sessionsStore, closeMainMenu } = useRoot()
  const session = sessionsStore.cActiveSession
  const logout = (all: boolean) => {
    if (!session) return
    void (all ? sessionsStore.removeAllSessions() : sessionsStore.removeSession(session.userId))
    closeMainMenu()
  }
  const getLosses = (all: boolean) => findLosses(all || !session ? sessionsStore.oSessions.values() : [session])
  return (
    <LogoutModal
      singleSession={sessionsStore.cHasSingleSession}
      getLosses={getLosses}
      onCancel={onClose}
      onConfirm={logout}
    />
  )
})
