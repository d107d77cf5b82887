/*
 * Asks for an update, then follows it while it is prepared, in one modal over the covered frame.
 * The updates store drives it: the question first, after acceptance the download or the message
 * before installing, and on an error a way to try again. Whether it can be put off depends on the
 * type of update and on what the person would lose.
 */
import { observer } from 'mobx-react-lite'
import { useLayoutEffect } from 'react'
import { useRoot } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { fetched } from 'src/components/UI/fetched'
import { useTranslation } from 'src/components/UI/use-translation'
import { AppUpdateType } from 'src/stores/updates-store'
import styles from './UpdateScreen.module.css'

const UpdateLosses = fetched(
  async () => (await import('src/components/settings/SettingsMenu/UpdateLosses')).UpdateLosses,
  () => null, // the files of an old version may be gone: the question comes all the same
)

const UpdateDownload = fetched(async () => (await import('./UpdateDownload')).UpdateDownload)

/** What was there stays below, out of reach for keys and screen readers. Later notices and questions come over it. */
function useCoveredFrame() {
  // Runs before the browser paints, and once per mount: parts added to the page later are not
  // covered.
  useLayoutEffect(() => {
    // The last one is the update's own; what another layer covers stays that one's.
    const below = ['#root', '#header', '#menu', '#modal>:not(:last-child) [role=dialog]']
    // Parts that are already inert are left out, so the cleanup doesn't free them.
    // querySelectorAll gives a fixed list, so the cleanup reaches the same elements although they
    // no longer match the selector.
    const parts = document.querySelectorAll(below.map(part => `${part}:not([inert])`).join())
    const cover = (isCovered: boolean) => {
      for (const part of parts) part.toggleAttribute('inert', isCovered)
    }
    cover(true)
    return () => cover(false)
  }, [])
}

export const UpdateScreen = observer(function UpdateScreen() {
  const t = useTranslation()
  // Has to stay above the early return, as hooks must run in the same order on every render.
  useCoveredFrame()
  const { updatesStore, sessionsStore, oAuthStore } = useRoot()
  const { oUpdate, oUpdateAccepted, oShowPreinstallMessage, oError } = updatesStore
  if (!oUpdate) return null
  const accept = () => void updatesStore.acceptUpdate()
  const postpone = () => void updatesStore.postponeUpdate()
  const hasSessions = sessionsStore.oSessions.size > 0
  const isRegistering = oAuthStore?.registerStore.oPart?.isChanged
  // A mandatory update can be put off while somebody is signed in or has changed a registration
  // form; an optional one at any time before it runs.
  const mayWait = hasSessions || isRegistering || oUpdate.type === AppUpdateType.Optional
  // While it runs, both buttons are gone. An error makes this false again: the submit button
  // returns with the refresh icon and calls acceptUpdate once more, and cancel returns if the
  // update may wait.
  const isRunning = oUpdateAccepted && !oError
  return (
    <ConfirmModal
      comesByItself
      warning
      nonClickableOverlay
      hideSubmitButton={isRunning}
      submitIcon={oError ? 'refresh' : undefined}
      onCancel={mayWait && !isRunning ? postpone : undefined}
      onConfirm={isRunning ? undefined : accept}
    >
      {!oUpdateAccepted ? (
        <>
          <p className={styles.text}>
            {t('content.descriptions.mandatory_update')}
            <span className={styles.version}>{oUpdate.version}</span>
          </p>
          {hasSessions && <UpdateLosses />}
        </>
      ) : oShowPreinstallMessage ? (
        <p className={styles.text}>{t('content.descriptions.preinstall_message')}</p>
      ) : (
        <UpdateDownload />
      )}
    </ConfirmModal>
  )
})
