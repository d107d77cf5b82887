/*
 * Signs in with a username and a password. Three ways lead to the same logIn: the button, a new
 * captcha token, and the store's wish to retry. The captcha and the two-factor code open over the
 * form according to the store's state; the form stays mounted beneath them, because the repeated
 * logins read the name and password from it again.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useEffectEvent, useState } from 'react'
import { useController, useForm } from 'react-hook-form'
import { Environment } from 'src/core/environment/environment'
import { useAuth } from '../contexts'
import { SIGN_IN_RULES } from '../forms/sign-in-rules'
import { Button } from '../UI/Button/Button'
import { Form } from '../UI/Form/Form'
import { Input } from '../UI/Input/Input'
import { Loader, LoaderTheme } from '../UI/Loader/Loader'
import { Modal } from '../UI/Modal/Modal'
import { PasswordInput } from '../UI/PasswordInput/PasswordInput'
import { useTranslation } from '../UI/use-translation'
import styles from './auth.module.css'
import { ERROR_DELAY_MS } from './error-delay'
import { Captcha, TwoFactorCode } from './late-steps'

export const LoginUser = observer(function LoginUser() {
  const t = useTranslation()
  const { loginStore } = useAuth()
  const { cBusy, oCodeRequired, oShouldRetryLogin, loginUser, askForCaptcha } = loginStore
  const { oRlToken, oRlCaptcha, confirmCaptcha, cancelCaptchaRequest } = loginStore._anonRlStore

  // Leaving a field checks it until the first submit; from then on only submitting does.
  const { control, handleSubmit, trigger, getValues } = useForm({
    defaultValues: { name: '', password: '' },
    mode: 'onBlur',
    reValidateMode: 'onSubmit',
    delayError: ERROR_DELAY_MS,
  })
  const name = useController({ name: 'name', control, rules: SIGN_IN_RULES.loginUsername })
  const password = useController({ name: 'password', control, rules: SIGN_IN_RULES.password })

  useEffect(() => {
    // Relies on the input having the id `name`; without it nothing is focused. With no focus set,
    // the active element is the body, which contains the input, so the input gets the caret. A
    // focused button in a dialog doesn't contain it and keeps the focus.
    const input = document.getElementById('name')
    // Who is elsewhere already, in a dialog for instance, stays there; a phone's keys would cover half of the page.
    if (!Environment.isMobileOs && document.activeElement?.contains(input)) input?.focus()
  }, [])

  // Kept apart from `cBusy`, which also covers work on the captcha: the loader in the button turns
  // only for a login sent from here.
  const [isWaiting, setIsWaiting] = useState(false)
  // Reads the fields at the time of the call instead of taking submitted values, so it can also
  // run without a submit.
  const logIn = async () => {
    setIsWaiting(true)
    await loginUser(getValues('name'), getValues('password'))
    setIsWaiting(false)
  }
  // logIn is a new function on every render. As an effect event it stays out of the dependencies
  // below, yet always runs with the latest state.
  const logInAgain = useEffectEvent(logIn)
  // The order matters: `trigger` makes errors visible, so it comes last, after a pending code or
  // an empty name has ended the attempt silently.
  const submitAgain = useEffectEvent(async () => {
    // The person is at the code by now: another login would make the code in their hand worthless.
    // And a form that has just opened, with a captcha solved earlier, holds nothing to send or to complain about.
    if (!oCodeRequired && getValues('name') && (await trigger())) await logIn()
  })
  // Runs once for each new token, and on mounting if the store already has one.
  useEffect(() => {
    if (oRlToken) void submitAgain()
  }, [oRlToken])
  // The flag is taken back before the login starts: the effect then runs again, finds false and
  // stops, so one request leads to one login. The fields aren't validated again here.
  useEffect(() => {
    if (!oShouldRetryLogin) return
    loginStore.setShouldRetryLogin(false)
    void logInAgain()
  }, [oShouldRetryLogin, loginStore])

  // A captcha closed by Escape or through the modal ends in the same cancelCaptchaRequest, and the
  // form below keeps what was typed.
  return (
    <>
      <Form className={styles.form} onSubmit={handleSubmit(logIn)}>
        <Input
          {...name.field}
          // The caret has come there by itself: who leaves it has forgotten nothing.
          onBlur={() => getValues('name') && name.field.onBlur()}
          label={t('forms.labels.username')}
          required
          error={name.fieldState.error?.message}
        />
        <PasswordInput
          {...password.field}
          label={t('forms.labels.password')}
          required
          error={password.fieldState.error?.message}
        />
        <Button
          type="submit"
          className={styles.submit}
          disabled={cBusy}
          indicator={isWaiting && <Loader size="small" theme={LoaderTheme.White} transparent />}
        >
          {t('buttons.login')}
        </Button>
      </Form>
      {oRlCaptcha && (
        <Modal comesByItself={false} label={t('headers.content.captcha_header')} onClose={cancelCaptchaRequest}>
          <Captcha
            processing={cBusy}
            image={oRlCaptcha.captchaImageUrl}
            showIncorrectAnswerMsg={oRlCaptcha.showIncorrectAnswerMsg}
            onNextImage={askForCaptcha}
            onConfirm={confirmCaptcha}
            onCancel={cancelCaptchaRequest}
            hideCancelButton
          />
        </Modal>
      )}
      {oCodeRequired && <TwoFactorCode />}
    </>
  )
})
