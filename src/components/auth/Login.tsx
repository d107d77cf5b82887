import { observer } from 'mobx-react-lite'
import { AuthMode } from 'src/stores/auth/auth-mode'
import { LoginHelpAction, SupportStep } from 'src/stores/auth/support-store'
import { useAuth, useRoot } from '../contexts'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { LinkButton } from '../UI/LinkButton/LinkButton'
import { Notification } from '../UI/Notification/Notification'
import { useTranslation } from '../UI/use-translation'
import styles from './auth.module.css'
import { LoginGuest } from './LoginGuest'
import { LoginUser } from './LoginUser'
import { VerificationCodeForm } from './late-steps'

/** Signing in with an account or as a guest. */
export const Login = observer(function Login() {
  const t = useTranslation()
  const { sessionsStore, oUrlParserManagerStore } = useRoot()
  const { setAuthMode, loginStore } = useAuth()
  const { firstError, firstErrorNotificationType, shiftError, oShowAccountMightLockedModal } = loginStore
  const asksOnlyForName = oUrlParserManagerStore.oUrlComParserStore?.cRequestName && !sessionsStore.cActiveSession

  return (
    <>
      {firstError && (
        <Notification type={firstErrorNotificationType} isFlash={firstError.flash} onClose={shiftError}>
          {t.text(firstError.message, firstError.options)}
        </Notification>
      )}
      {asksOnlyForName ? (
        <ConfirmModal title={t('headers.content.guest')}>
          <LoginGuest />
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
      <UnlockAccount />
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

/** The mailed code for an account that a login found locked, and the login after it. */
const UnlockAccount = observer(function UnlockAccount() {
  const t = useTranslation()
  const { loginStore, supportStore } = useAuth()
  const { step, processing, oLockedAccountUsername: username, sendRequest } = supportStore
  const finish = () => {
    supportStore.reset()
    supportStore.setLockedAccountUsername(null)
  }
  if (step === SupportStep.UnlockAccount) {
    return (
      <ConfirmModal
        title={t('headers.dialogs.unlock_the_account')}
        description={t('modal.account_unlocked')}
        onConfirm={() => {
          finish()
          loginStore.setShouldRetryLogin(true)
        }}
      />
    )
  }
  if (!username) return null
  return (
    <ConfirmModal
      title={t('headers.content.account_blocked')}
      description={t('content.descriptions.registration_check_email')}
    >
      <VerificationCodeForm
        processing={processing}
        onCancel={finish}
        onSubmit={code => sendRequest(LoginHelpAction.UnlockAccount, '', username, code)}
      />
    </ConfirmModal>
  )
})
