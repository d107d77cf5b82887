/*
 * Draws at most one dialog at a time for changing the e-mail address or the password, chosen from
 * the observable state in store.changes. The forms check their values through React Hook Form and
 * hand them to methods of changes. While fieldUpdating is set, the controls that would send or
 * cancel are disabled. A refusal is kept in the same store and drawn beside the fields, and each
 * dialog closes through changes.close.
 */
import { observer } from 'mobx-react-lite'
import { useController, useForm } from 'react-hook-form'
import { CONFIRMATION_CODE_LENGTH } from 'src/core/accounts/account-types'
import type { EditProfileStore } from 'src/stores/user-data/edit-profile-store'
import { GuardedField } from 'src/stores/user-data/guarded-changes'
import { FORM_MODE } from '../account-form/form-mode'
import { attempt } from '../attempt'
import { FORM_RULES } from '../forms/form-rules'
import { VerificationCodeForm } from '../forms/VerificationCodeForm'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { Form } from '../UI/Form/Form'
import { Input } from '../UI/Input/Input'
import { LinkButton } from '../UI/LinkButton/LinkButton'
import { PasswordInput } from '../UI/PasswordInput/PasswordInput'
import { useTranslation } from '../UI/use-translation'
import { Dialog, Refusal } from './Dialog'
import styles from './Dialog.module.css'

type Props = { store: EditProfileStore }

/** Where the e-mail address and the password are changed. A new address that waits for its code comes first. */
export const GuardedDialogs = observer(function GuardedDialogs({ store }: Props) {
  const { oField, unconfirmedEmail } = store.changes
  // Without a field under change nothing is drawn, even if an address is still unconfirmed.
  if (!oField) return null
  // oField can still be Email while the new address awaits its code. If the field were looked at
  // first, the address form would be drawn again and there would be no place to enter the code.
  if (unconfirmedEmail) return <EmailCodeStep store={store} />
  return oField === GuardedField.Email ? <EditEmailForm store={store} /> : <EditPasswordForm store={store} />
})

/**
 * Foot of both forms. Cancelling is disabled together with submitting, because closing the dialog
 * would not call back a request that is on its way. An invalid form is passed on separately, as
 * pseudoDisabled, and leaves cancelling possible.
 */
const SaveControls = observer(function SaveControls({ store, valid }: Props & { valid: boolean }) {
  const { changes } = store
  return (
    <>
      <Refusal entry={changes.oRefusal} />
      <ConfirmControls
        disabled={changes.fieldUpdating}
        cancelDisabled={changes.fieldUpdating}
        pseudoDisabled={!valid}
        onCancel={changes.close}
      />
    </>
  )
})

const EditEmailForm = observer(function EditEmailForm({ store }: Props) {
  const t = useTranslation()
  // isOwn decides both the explaining text and the method that gets the values: editOwnEmail for
  // one's own account, editUserEmail for somebody else's. The password is asked for in either
  // case.
  const { changes, email: oldEmail, isOwn, _userDataValidatorStore } = store
  const { control, handleSubmit, formState } = useForm({ ...FORM_MODE, defaultValues: { email: '', password: '' } })
  const check = _userDataValidatorStore.validateEmailUniqueAndExists(oldEmail)
  // The rules from check are spread last, so they win wherever both objects hold the same key. The
  // form knows this value as email; newEmail is only the name attribute of the input, set after
  // the spread of email.field to override it.
  const email = useController({ name: 'email', control, rules: { ...FORM_RULES.requiredEmail, ...check } })
  const password = useController({ name: 'password', control, rules: FORM_RULES.password })
  return (
    <Dialog
      title={t('modal.edit_email_title')}
      text={t(isOwn ? 'modal.edit_email_text' : 'modal.edit_email_text_for_admin')}
      onClose={changes.close}
    >
      <Form className={styles.fields} onSubmit={handleSubmit(isOwn ? changes.editOwnEmail : changes.editUserEmail)}>
        <Input
          {...email.field}
          name="newEmail"
          type="email"
          autoFocus
          required
          label={t('forms.labels.new_email')}
          error={email.fieldState.error?.message}
        />
        <PasswordInput
          {...password.field}
          name="currentPassword"
          required
          label={t('forms.labels.password')}
          error={password.fieldState.error?.message}
        />
        <SaveControls store={store} valid={formState.isValid} />
      </Form>
    </Dialog>
  )
})

const EmailCodeStep = observer(function EmailCodeStep({ store }: Props) {
  const t = useTranslation()
  // The code form brings its own buttons, so SaveControls is not used here. The busy flag
  // therefore has to be handed to the code form and to the link below one by one, and the refusal
  // is drawn separately.
  const { changes } = store
  return (
    <Dialog
      title={t('headers.dialogs.confirm_your_account')}
      text={
        <>
          {t('content.descriptions.registration_check_email')}
          <b>{changes.unconfirmedEmail}</b>
        </>
      }
      onClose={changes.close}
    >
      <div className={styles.fields}>
        <VerificationCodeForm
          codeLength={CONFIRMATION_CODE_LENGTH}
          processing={changes.fieldUpdating}
          cancelDisabled={changes.fieldUpdating}
          onSubmit={changes.sendEmailConfirmation}
          onCancel={changes.close}
        />
        <Refusal entry={changes.oRefusal} />
      </div>
      <LinkButton className={styles.link} disabled={changes.fieldUpdating} onClick={attempt(changes.sendWrongEmail)}>
        {t('forms.errors.wrong_email')}
      </LinkButton>
    </Dialog>
  )
})

const EditPasswordForm = observer(function EditPasswordForm({ store }: Props) {
  const t = useTranslation()
  const { changes } = store
  // mode stands after the spread, so it wins over a mode that FORM_MODE may hold. Validation runs
  // at each change, which keeps the errors and isValid up to date while somebody types.
  const { control, handleSubmit, formState } = useForm({
    ...FORM_MODE,
    mode: 'onChange',
    defaultValues: { current_password: '', password: '' },
  })
  // editPassword receives the values under these two names: current_password is the old one and
  // password the new one. In the address form, password means the present one, so the names can't
  // be carried over from one form to the other.
  const current = useController({ name: 'current_password', control, rules: FORM_RULES.password })
  const next = useController({ name: 'password', control, rules: FORM_RULES.password })
  return (
    <Dialog title={t('modal.edit_password_title')} text={t('modal.edit_password_text')} onClose={changes.close}>
      <Form className={styles.fields} onSubmit={handleSubmit(changes.editPassword)}>
        <PasswordInput
          {...current.field}
          name="currentPassword"
          autoFocus
          required
          label={t('forms.labels.password')}
          error={current.fieldState.error?.message}
        />
        <PasswordInput
          {...next.field}
          name="newPassword"
          required
          withMeter
          label={t('forms.labels.new_password_2')}
          error={next.fieldState.error?.message}
        />
        <SaveControls store={store} valid={formState.isValid} />
      </Form>
    </Dialog>
  )
})
