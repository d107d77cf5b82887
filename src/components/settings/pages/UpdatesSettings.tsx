/*
 * Shows whether an update is available and lets the user accept it. The losses are worked out from
 * all open sessions on each render: an empty list makes the button accept at once, a filled one
 * opens a dialog that lists them and accepts on confirmation.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { Environment } from 'src/core/environment/environment'
import { useRoot } from '../../contexts'
import { Button } from '../../UI/Button/Button'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../../UI/use-translation'
import { describeUpdateLosses } from '../SettingsMenu/UpdateLosses'
import styles from './pages.module.css'

export const UpdatesSettings = observer(function UpdatesSettings() {
  const t = useTranslation()
  const { updatesStore, sessionsStore } = useRoot()
  const { oUpdate, acceptUpdate } = updatesStore
  const [isAsked, setAsked] = useState(false)
  // The early returns come after the hooks, so the order of hooks stays the same when an update
  // appears.
  if (!oUpdate) return <p>{t('content.descriptions.no_update_available')}</p>
  if (Environment.isMobileApp) return <p>{t('content.descriptions.android_update_message')}</p>
  const losses = describeUpdateLosses(t, [...sessionsStore.oSessions.values()])
  const accept = () => {
    setAsked(false)
    // The method was taken off its store above, so it must work without `this`. Its promise isn't
    // awaited.
    void acceptUpdate()
  }
  return (
    <>
      <p className={styles.text}>{t('content.descriptions.update_available')}</p>
      <Button onClick={() => (losses.length ? setAsked(true) : accept())}>
        {t('content.descriptions.accept_update')}
      </Button>
      {isAsked && (
        <ConfirmModal
          warning
          title={t('content.descriptions.accept_update')}
          description={losses}
          onCancel={() => setAsked(false)}
          onConfirm={accept}
        />
      )}
    </>
  )
})
