/*
 * Chooses between two ways in. Somebody invited who has no active session first gets a dialog with
 * just the guest form; anybody else sees the login and the guest form on one page. A link in the
 * dialog switches to that page. Errors of the login store, the unlocking of an account and the
 * notice about a locked one appear with either layout.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { AuthMode } from 'src/stores/auth/auth-mode'
import { useAuth, useRoot } from '../contexts'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { LinkButton } from '../UI/LinkButton/LinkButton'
import { Notification } from '../UI/Notification/Notification'
import { useTranslation } from '../UI/use-translation'
import styles from './auth.module.css'
import { LoginGuest } from './LoginGuest'
import { LoginUser } from './LoginUser'
import { UnlockAccount } from './late-steps'

/** Signing in with an account or as a guest. */
export const Login = observer(function Login() {
  const t = useTranslation()
  const { sessionsStore, oUrlParserManagerStore } = useRoot()
  const { setAuthMode, loginStore, supportStore } = useAuth()
  // One error is shown at a time; closing it calls shiftError.
  const { firstError, firstErrorNotificationType, shiftError, oShowAccountMightLockedModal } = loginStore
  // Nothing here sets it back, so the guest dialog returns only when Login is mounted anew.
  const [hasAccount, setHasAccount] = useState(false)
  const signIn = () => {
    // The page has a guest form, too, which reads the same captcha from the store. Left open, the
    // captcha would take the place of that form beside the login.
    void loginStore.closeGuestCaptcha()
    setHasAccount(true)
  }
  // Once a session is active, the invitation no longer forces the guest dialog.
  const isInvited = oUrlParserManagerStore.oUrlComParserStore?.cRequestName && !sessionsStore.cActiveSession

  return (
    <>
      {firstError && (
        <Notification type={firstErrorNotificationType} isFlash={firstError.flash} onClose={shiftError}>
          {t.text(firstError.message, firstError.options)}
        </Notification>
      )}
      {isInvited && !hasAccount ? (
        <ConfirmModal title={t('headers.content.guest')}>
          <LoginGuest />
          <LinkButton className={styles.link} onClick={signIn}>
            {t('headers.content.login')}
          </LinkButton>
        </ConfirmModal>
      ) : (
        <>
          <h1 className={styles.title}>{t('headers.content.login')}</h1>
          <LoginUser />
          <LinkButton className={styles.link} onClick={() => setAuthMode(AuthMode.Support)}>
            {t('headers.sections.problems_logging_in')}
          </LinkButton>
          <div className={styles.or}>{t('content.descriptions.or')}</div>
          <h1 className={styles.title}>{t('headers.content.guest')}</h1>
          <LoginGuest />
        </>
      )}
      {supportStore.oPart?.isUnlocking && <UnlockAccount />}
      {oShowAccountMightLockedModal && (
        <ConfirmModal
          error
          description={t('forms.errors.account_might_locked')}
          onConfirm={() => loginStore.setShowAccountMightLockedModal(false)}
        />
      )}
    </>
  )
})
