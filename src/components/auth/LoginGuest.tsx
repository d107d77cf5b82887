/*
 * Takes a guest's name and consent, then leads through a captcha. A valid form goes to
 * openGuestCaptcha; once the store holds a captcha, the fields are locked and the picture appears,
 * whose answer goes back to the store. On the web the name is kept from submitting until the form
 * is unmounted, so that a reload in between doesn't lose it. In the dialog of an invitation the
 * picture replaces the form; elsewhere it opens in a modal.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useController, useForm } from 'react-hook-form'
import { Environment } from 'src/core/environment/environment'
import { guestName as typedName } from 'src/core/accounts/guest-name'
import { useAuth, useRoot } from '../contexts'
import { SIGN_IN_RULES } from '../forms/sign-in-rules'
import { Button, ButtonTheme } from '../UI/Button/Button'
import { Checkbox } from '../UI/Checkbox/Checkbox'
import { ExternalLink } from '../UI/ExternalLink/ExternalLink'
import { Form } from '../UI/Form/Form'
import { Input } from '../UI/Input/Input'
import { Modal } from '../UI/Modal/Modal'
import { useTranslation } from '../UI/use-translation'
import styles from './auth.module.css'
import { Captcha } from './late-steps'

export const LoginGuest = observer(function LoginGuest() {
  const t = useTranslation()
  const { settingsStore, oUrlParserManagerStore } = useRoot()
  const { loginStore } = useAuth()
  const { cBusy, oGuestCaptcha: captcha } = loginStore
  const invitation = oUrlParserManagerStore.oUrlComParserStore
  // Read once, on mounting. The name that `enter` keeps later doesn't change it, so the checkbox
  // can't vanish while the form is in use.
  const [knownName] = useState(() => (Environment.isWeb ? typedName.read() : ''))

  // `enter` keeps a name only after the form was valid, terms included. A known name therefore
  // counts as consent: the terms start as accepted and the checkbox isn't shown. Validating on
  // each change keeps `isValid` current for the button.
  const { control, handleSubmit, setValue, formState } = useForm({
    defaultValues: { guestName: knownName, termsAccepted: knownName !== '' },
    mode: 'onChange',
  })
  const name = useController({ name: 'guestName', control, rules: SIGN_IN_RULES.guestName })
  // Registered even while the checkbox is hidden, so its rule still takes part in `isValid`.
  const terms = useController({ name: 'termsAccepted', control, rules: SIGN_IN_RULES.terms })

  const reservedName = captcha?.name
  // An open captcha belongs to a certain name, and the store may hold it before this form is
  // mounted. The field takes over that name and validates it, or the form could stay invalid with
  // an empty field.
  useEffect(() => {
    if (reservedName) setValue('guestName', reservedName, { shouldValidate: true })
  }, [reservedName, setValue])

  // It outlasts a reload of the page, but not the form: the next one here may be somebody else.
  useEffect(() => () => typedName.forget(), [])

  const enter = handleSubmit(({ guestName }) => {
    // Kept before the captcha is requested, so the name survives a reload even if the guest never
    // gets in.
    if (Environment.isWeb) typedName.keep(guestName)
    return loginStore.openGuestCaptcha(guestName)
  })
  // Built once for both places where it can appear; which of them is used is decided below.
  const picture = captcha && (
    <Captcha
      processing={cBusy}
      image={captcha.imageUrl}
      onNextImage={loginStore.updateGuestCaptchaImage}
      onConfirm={loginStore.confirmGuestCaptcha}
      onCancel={loginStore.closeGuestCaptcha}
    />
  )
  // Inside the dialog that asks for the name, a second dialog would cover the first.
  const replacesForm = Boolean(picture && invitation?.cRequestName)
  // The values live in useForm, outside the form element: when a closed captcha brings the form
  // back, the name is still there. An invitation without cRequestName locks the name field.
  return (
    <>
      {!replacesForm && (
        <Form className={styles.form} onSubmit={enter}>
          <Input
            {...name.field}
            label={t('forms.labels.guest_name')}
            required
            error={name.fieldState.error?.message}
            disabled={Boolean(captcha || (invitation && !invitation.cRequestName))}
          />
          {!knownName && (
            <Checkbox
              {...terms.field}
              error={terms.fieldState.error?.message}
              disabled={Boolean(captcha)}
              label={
                <>
                  {t('content.i_agree_to_the')}{' '}
                  <ExternalLink url={settingsStore.cTermsAndConditionsDocument?.url ?? ''}>
                    {t('buttons.terms_agreement')}
                  </ExternalLink>{' '}
                  {t('content.and')}{' '}
                  <ExternalLink url={settingsStore.cPrivacyPolicyDocument?.url ?? ''}>
                    {t('buttons.privacy_policy_agreement')}
                  </ExternalLink>
                </>
              }
            />
          )}
          <Button
            type="submit"
            theme={ButtonTheme.Secondary}
            className={styles.submit}
            disabled={cBusy || !formState.isValid || Boolean(captcha)}
          >
            {t('buttons.enter')}
          </Button>
        </Form>
      )}
      {picture &&
        (replacesForm ? (
          picture
        ) : (
          <Modal comesByItself={false} label={t('headers.content.captcha_header')}>
            {picture}
          </Modal>
        ))}
    </>
  )
})
