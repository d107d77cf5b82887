/*
 * Lets somebody who can't log in name the problem and an email address, and hands both to the
 * support store. The form stays mounted all along; the store's step decides whether AuthHelpModal
 * comes up beside it, and closing that calls the store's reset. What follows a request shows here
 * only through processing and step.
 */
import { observer } from 'mobx-react-lite'
import { useForm } from 'react-hook-form'
import { LoginHelpAction, type SupportStore, SupportStep } from 'src/stores/auth/support-store'
import { useAuth, useRoot } from '../contexts'
import { ConnectedController } from '../forms/ConnectedController'
import { FORM_RULES } from '../forms/form-rules'
import { Button } from '../UI/Button/Button'
import { Form } from '../UI/Form/Form'
import { Input } from '../UI/Input/Input'
import { Loader, LoaderTheme } from '../UI/Loader/Loader'
import { RadioButtonGroup } from '../UI/RadioButton/RadioButtonGroup'
import { usePart } from '../UI/part'
import { useTranslation } from '../UI/use-translation'
import { AuthHelpModal } from './AuthHelpModal'
import styles from './auth.module.css'
import { ERROR_DELAY_MS } from './error-delay'
import { Footer } from './Footer'

/**
 * The id tells the items apart while the label names the text, and the two may differ: the last
 * option below has the id reset_confirmation_code_2 and the label
 * forms.options.login_help_reset_unlock_code.
 */
const option = (id: string, label: string, value: LoginHelpAction) => ({
  id,
  label: `forms.options.login_help_${label}`,
  value,
})

/**
 * Labels are translation keys, since the list is built once on import, outside any component that
 * could call useTranslation.
 */
const SUPPORT_PROBLEM_OPTIONS = [
  option('username_forgotten', 'username_forgotten', LoginHelpAction.ForgotUsername),
  option('password_forgotten', 'password_forgotten', LoginHelpAction.ForgotPassword),
  option('reset_confirmation_code', 'reset_confirmation_code', LoginHelpAction.ResetConfirmationCode),
  option('reset_confirmation_code_2', 'reset_unlock_code', LoginHelpAction.ResetUnlockCode),
]

/**
 * These keys have to match the names given to the two controllers below.
 */
type Values = { problem: LoginHelpAction; email: string }

/** Help for people who can't log in. */
export const Support = observer(function Support() {
  const { part: store, notice } = usePart(useAuth().supportStore)
  return store ? <SupportForm store={store} /> : notice
})

const SupportForm = observer(function SupportForm({ store }: { store: SupportStore }) {
  const t = useTranslation()
  const { cTermsAndConditionsDocument, cPrivacyPolicyDocument } = useRoot().settingsStore
  // Both functions are called without their store, so they mustn't rely on it as their this.
  const { step, processing, sendRequest, reset } = store
  // A problem is chosen from the start, so only the email has to be filled in. Fields are checked
  // when they are left, and handleSubmit checks them again before sendRequest is reached.
  const { control, handleSubmit } = useForm<Values>({
    defaultValues: { problem: LoginHelpAction.ForgotUsername, email: '' },
    mode: 'onBlur',
    delayError: ERROR_DELAY_MS,
  })
  return (
    <>
      <Form className={styles.form} onSubmit={handleSubmit(({ problem, email }) => sendRequest(problem, email))}>
        <ConnectedController
          as={RadioButtonGroup}
          control={control}
          componentProps={{ name: 'problem', items: SUPPORT_PROBLEM_OPTIONS, label: t('forms.labels.login_problem') }}
          rules={FORM_RULES.authHelpChoice}
        />
        <ConnectedController
          as={Input}
          control={control}
          componentProps={{
            name: 'email',
            type: 'email',
            label: t('forms.labels.confirmation_email'),
          }}
          rules={FORM_RULES.requiredEmail}
        />
        <Button
          type="submit"
          className={styles.submit}
          indicator={processing && <Loader size="small" theme={LoaderTheme.White} transparent />}
        >
          {t('buttons.send')}
        </Button>
      </Form>
      <Footer
        termsLink={cTermsAndConditionsDocument?.url ?? ''}
        privacyPolicyLink={cPrivacyPolicyDocument?.url ?? ''}
      />
      {step !== SupportStep.ProblemSelect && <AuthHelpModal onClose={reset} />}
    </>
  )
})
