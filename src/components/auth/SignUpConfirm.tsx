/*
 * Takes the mailed code of a new registration and ends on the login. An accepted code either
 * finishes at once or, for some account types, first brings up a dialog whose confirmation
 * finishes. Email, mode and account type come from the register store; waiting for the company is
 * local state and is gone when the step unmounts.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { AccountType, CONFIRMATION_CODE_LENGTH } from 'src/core/accounts/account-types'
import { i18n } from 'src/core/language/i18n'
import { AuthMode } from 'src/stores/auth/auth-mode'
import type { RegisterStore } from 'src/stores/auth/register-store'
import { useAuth, useRoot } from '../contexts'
import { VerificationCodeForm } from '../forms/VerificationCodeForm'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { LinkButton } from '../UI/LinkButton/LinkButton'
import { usePart } from '../UI/part'
import { useTranslation } from '../UI/use-translation'
import styles from './auth.module.css'

const HOUR = 3_600_000

/**
 * Hours are rounded down, so 5,400,000 ms reads as one hour and anything under an hour as zero.
 * The wording follows the language that i18n holds at the time of the call.
 */
const describeHours = (milliseconds: number) =>
  new Intl.NumberFormat(i18n.language, { style: 'unit', unit: 'hour', unitDisplay: 'long' }).format(
    Math.floor(milliseconds / HOUR),
  )

/** The mailed code that confirms a registration. */
export const SignUpConfirm = observer(function SignUpConfirm() {
  const t = useTranslation()
  const { part: store, notice } = usePart(useAuth().registerStore)
  return (
    <>
      <h1 className={styles.title}>{t('headers.dialogs.confirm_your_account')}</h1>
      {store ? <CodeStep store={store} /> : notice}
    </>
  )
})

const CodeStep = observer(function CodeStep({ store }: { store: RegisterStore }) {
  const t = useTranslation()
  const { setAuthMode } = useAuth()
  const { expireForNonVerifiedAfter } = useRoot().settingsStore.oGeneralSettings
  const { email, delayedConfirmationMode, processing, accountType } = store
  const [isWaitingForCompany, setIsWaitingForCompany] = useState(false)
  // Without an email or the delayed mode there is nothing to confirm, and the effect below leaves
  // for the login. The company dialog is the exception: it has to stay even if the store no longer
  // holds an email.
  const hasNothingToConfirm = !email && !delayedConfirmationMode && !isWaitingForCompany
  useEffect(() => {
    if (hasNothingToConfirm) setAuthMode(AuthMode.Login)
  }, [hasNothingToConfirm, setAuthMode])

  const finish = () => {
    store.reset()
    setAuthMode(AuthMode.Login)
  }
  const send = async (code: string) => {
    // Type and mode are those of the render that sent the code, so a change in the store during
    // the request can't alter which way is taken.
    const joinsCompany = accountType === AccountType.BusinessUser || accountType === AccountType.Department
    // A falsy answer leaves the form up for another try.
    if (!(await store.sendVerificationCode(code))) return
    if (joinsCompany && !delayedConfirmationMode) setIsWaitingForCompany(true)
    else finish()
  }
  return (
    <>
      <p className={styles.text}>
        {delayedConfirmationMode
          ? t('content.descriptions.registration_check_email')
          : t('flash.messages.confirmation_code_email', { email, duration: describeHours(expireForNonVerifiedAfter) })}
      </p>
      <VerificationCodeForm codeLength={CONFIRMATION_CODE_LENGTH} processing={processing} onSubmit={send} />
      {!delayedConfirmationMode && (
        <LinkButton className={styles.link} onClick={() => setAuthMode(AuthMode.Register)}>
          {t('forms.errors.wrong_email')}
        </LinkButton>
      )}
      {isWaitingForCompany && (
        <ConfirmModal
          title={t('modal.register_verification_title')}
          description={t('modal.register_verification_text')}
          onConfirm={finish}
        />
      )}
    </>
  )
})
