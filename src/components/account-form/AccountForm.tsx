/*
 * Draws the registration form and ties React Hook Form, which holds what is being typed, to the
 * register store, which holds the account type, the privacy of fields and the state of sending. A
 * submit goes through `submit` from `useAccountFields` to `check`, which may first ask about
 * missing admins, and then to `send`, which hands the values to the store and has it send them.
 * Fields further down reach the store, the form and `switchPrivacy` through context. The dialogs
 * for publishing, starting again, leaving and missing admins are drawn beside the form, driven by
 * local state and store flags.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useForm } from 'react-hook-form'
import { AccountType } from 'src/core/accounts/account-types'
import { AuthMode } from 'src/stores/auth/auth-mode'
import type { RegisterStore } from 'src/stores/auth/register-store'
import type { UserField, UserFormValues } from 'src/stores/user-data/form-values'
import { UserDataStoreContext } from '../forms/field-access'
import { Button, ButtonTheme } from '../UI/Button/Button'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import controls from '../UI/ConfirmControls/ConfirmControls.module.css'
import { classNames } from '../UI/class-names'
import { Form } from '../UI/Form/Form'
import { useTranslation } from '../UI/use-translation'
import { ProfilePreviewModal } from '../profile/ProfilePreviewModal'
import styles from './AccountForm.module.css'
import { AccountTypeField } from './AccountTypeField'
import { type AccountForm as FormParts, AccountFormContext } from './account-form'
import { AvatarField } from './AvatarField'
import { FormFields, OptionalFields } from './FormFields'
import { FORM_MODE } from './form-mode'
import { FormNotice } from './FormNotice'
import { NoAdminsModal } from './NoAdminsModal'
import { createStartValues, usePrefill } from './prefill'
import { SendingLoader } from './SendingLoader'
import { TermsField } from './TermsField'
import { useAccountFields } from './use-account-fields'

type Props = {
  store: RegisterStore
  /** The optional fields are on show. */
  onOpenChange: (isOpen: boolean) => void
}

/** How many of the first fields stand beside the picture. */
const BESIDE_PICTURE: Partial<Record<AccountType, number>> = {
  [AccountType.Private]: 2,
  [AccountType.Company]: 1,
  [AccountType.Department]: 1,
  [AccountType.BusinessUser]: 1,
}

/** The form of a new account. It is there once its type is chosen and the captcha solved. */
export const AccountForm = observer(function AccountForm({ store, onOpenChange }: Props) {
  const t = useTranslation()
  const { accountType, userProfileStore, processing } = store
  // Worked out once per mount. When the type changes, `AccountTypeField` has the form reset with
  // newly created values instead.
  const [start] = useState(() => createStartValues(store))
  const form = useForm<UserFormValues>({ ...FORM_MODE, defaultValues: start })
  const { isDirty } = form.formState // React Hook Form notes only what is read while drawing
  usePrefill(form, store)
  const { box, required, optional, isOpen, show, submit } = useAccountFields(store, form, onOpenChange)

  // Goes from undefined to `asking` at the first field made public, and to `known` once the
  // warning is confirmed.
  const [published, setPublished] = useState<'asking' | 'known'>()
  // Switches several fields as one, with the first deciding for all. If the first of three is
  // private and the others are not, all three end up public.
  const switchPrivacy = (...fields: UserField[]) => {
    // Read before the loop, because the loop changes `privateFields` itself.
    const becomesPublic = store.privateFields.includes(fields[0])
    for (const field of fields) store.setFieldPrivacy(field, !becomesPublic)
    // `??` keeps `known`, so the warning is not shown again while this form stays mounted.
    if (becomesPublic) setPublished(published ?? 'asking')
  }

  // Tells the store whether there is typed input to lose. The cleanup takes the flag back, so it
  // does not outlive the form.
  useEffect(() => {
    store.setIsChanged(isDirty)
    return () => store.setIsChanged(false)
  }, [isDirty, store])
  const [asksToStartAgain, setAsksToStartAgain] = useState(false)
  // Empties the store and closes the optional fields. The button calls it directly when nothing
  // was changed, and otherwise after a confirmation.
  const startAgain = () => {
    store.reset()
    show(false)
  }

  const [asksForAdmins, setAsksForAdmins] = useState(false)
  // `sendForm` takes no values, so they have to be in the store before it is called.
  const send = async (values: UserFormValues) => {
    store.submitFormValues(values)
    await store.sendForm()
  }
  // A company may register without admins, but is asked first. The values stay in the form
  // meanwhile; other types are sent straight away.
  const check = (values: UserFormValues) =>
    accountType === AccountType.Company && !values.admins.length ? setAsksForAdmins(true) : send(values)

  const parts: FormParts = { store, form, switchPrivacy }
  // Without a type, or for one not listed, no field stands beside the picture. A private account
  // with five required fields shows two there and three below. The keys in the markup contain the
  // type, so that another type mounts its fields anew and takes over no local state.
  const beside = BESIDE_PICTURE[accountType!] ?? 0
  return (
    <UserDataStoreContext value={store}>
      <AccountFormContext value={parts}>
        <FormNotice store={store} />
        <div ref={box} className={styles.box}>
          <Form className={classNames(styles.form, 'userDataForm')} onSubmit={() => submit(check)}>
            <AccountTypeField onChosen={() => form.reset(createStartValues(store))} />
            <div key={`${accountType} lead`} className={styles.lead}>
              <AvatarField />
              <div className={styles.fields}>
                <FormFields entries={required.slice(0, beside)} />
              </div>
            </div>
            <FormFields key={accountType} entries={required.slice(beside)} />
            <OptionalFields
              key={`${accountType} optional`}
              entries={optional}
              isOpen={isOpen}
              onToggle={() => show(!isOpen)}
            />
            <TermsField />
            <div className={classNames(controls.controls, styles.told)}>
              <Button
                theme={ButtonTheme.Secondary}
                icon="times"
                onClick={() => (isDirty ? setAsksToStartAgain(true) : startAgain())}
              >
                {t('buttons.start_again')}
              </Button>
              <Button type="submit" icon="swift" disabled={processing}>
                {t('buttons.create_account')}
              </Button>
            </div>
          </Form>
          {processing && <SendingLoader />}
        </div>
        {published === 'asking' && (
          <ConfirmModal info description={t('modal.change_privacy_warning')} onConfirm={() => setPublished('known')} />
        )}
        {(asksToStartAgain || store.asksToLeave) && (
          <ConfirmModal
            warning
            title={t('headers.content.clear_message')}
            onCancel={() => {
              // The dialog has two causes, the button here and the store's request to leave, so
              // cancelling clears both. On confirming, leaving takes precedence over starting
              // again.
              setAsksToStartAgain(false)
              store.setAsksToLeave(false)
            }}
            onConfirm={() => (store.asksToLeave ? store._authStore.setAuthMode(AuthMode.Login) : startAgain())}
          />
        )}
        {asksForAdmins && (
          <NoAdminsModal
            onChoose={() => {
              setAsksForAdmins(false)
              // The dialog is closed and the admins field brought into view. If that field is not
              // drawn, nothing is scrolled.
              box.current?.querySelector('[data-field="admins"]')?.scrollIntoView({ block: 'center' })
            }}
            onGoOn={() => {
              setAsksForAdmins(false)
              // Sends directly, as going through `check` again would find the admins still empty
              // and ask once more.
              void send(form.getValues())
            }}
          />
        )}
        {userProfileStore.oUserId && <ProfilePreviewModal store={userProfileStore} />}
      </AccountFormContext>
    </UserDataStoreContext>
  )
})
