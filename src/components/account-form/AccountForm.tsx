import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { type FieldErrors, useForm } from 'react-hook-form'
import { AccountType } from 'src/core/account-types'
import type { RegisterStore } from 'src/stores/auth/register-store'
import type { UserField, UserFormValues } from 'src/stores/user-data/form-values'
import { ERROR_DELAY_MS } from '../auth/error-delay'
import { UserDataStoreContext } from '../forms/field-access'
import { Button, ButtonTheme } from '../UI/Button/Button'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import controls from '../UI/ConfirmControls/ConfirmControls.module.css'
import { classNames } from '../UI/class-names'
import { Form } from '../UI/Form/Form'
import { Notification } from '../UI/Notification/Notification'
import { useTranslation } from '../UI/use-translation'
import { ProfilePreviewModal } from '../profile/ProfilePreviewModal'
import styles from './AccountForm.module.css'
import { AccountTypeField } from './AccountTypeField'
import { type AccountForm as FormParts, AccountFormContext } from './account-form'
import { type Entry, FIELD_LISTS } from './field-lists'
import { FormFields } from './FormFields'
import { NoAdminsModal } from './NoAdminsModal'
import { createStartValues, usePrefill } from './prefill'
import { TermsField } from './TermsField'

type Props = {
  store: RegisterStore
  /** The optional fields are on show. */
  onOpenChange: (isOpen: boolean) => void
}

const NO_ENTRIES: readonly Entry[] = []

/** The form of a new account. It is there once its type is chosen and the captcha solved. */
export const AccountForm = observer(function AccountForm({ store, onOpenChange }: Props) {
  const t = useTranslation()
  const { accountType, accountTypeFields, economicSectorsStore, userProfileStore, processing } = store
  const [start] = useState(() => createStartValues(store))
  const form = useForm<UserFormValues>({
    defaultValues: start,
    mode: 'onBlur',
    reValidateMode: 'onBlur',
    delayError: ERROR_DELAY_MS,
    shouldFocusError: false,
  })
  const { isDirty } = form.formState // the form only notes what is read while it is drawn
  usePrefill(form, store)

  const [isOpen, setIsOpen] = useState(false)
  const show = (open: boolean) => {
    setIsOpen(open)
    onOpenChange(open)
  }
  const [published, setPublished] = useState<'asking' | 'known'>()
  const switchPrivacy = (...fields: UserField[]) => {
    const becomesPublic = store.privateFields.includes(fields[0])
    for (const field of fields) store.setFieldPrivacy(field, !becomesPublic)
    if (becomesPublic) setPublished(published ?? 'asking')
  }

  useEffect(() => {
    if (accountType === AccountType.Company && !economicSectorsStore.list.length)
      void economicSectorsStore.fetchEconomicSectors()
  }, [accountType, economicSectorsStore])
  // Whoever comes back from the code sees at once what the server would refuse.
  useEffect(() => {
    if (store.isExistingData) void form.trigger()
  }, [form, store])

  const entries = (accountTypeFields && FIELD_LISTS[accountType!]) || NO_ENTRIES
  const isRequired = (entry: Entry) => {
    const field = 'row' in entry ? entry.row.name : entry.field
    return !field || Boolean(accountTypeFields?.[field]?.required)
  }
  const optional = entries.filter(entry => !isRequired(entry))

  const box = useRef<HTMLDivElement>(null)
  const [failures, setFailures] = useState(0)
  useEffect(() => {
    if (!failures) return
    const wrong = box.current?.querySelector<HTMLElement>('[aria-invalid="true"], [role="alert"]')
    wrong?.focus({ preventScroll: true })
    wrong?.scrollIntoView({ block: 'center' })
  }, [failures])
  const openFault = (errors: FieldErrors<UserFormValues>) => {
    const isBelowFold = optional.some(entry => ('row' in entry ? entry.row.name : entry.field!) in errors)
    if (isBelowFold) show(true)
  }

  const [asksToLeave, setAsksToLeave] = useState(false)
  const startAgain = () => {
    store.reset()
    show(false)
  }

  const [asksForAdmins, setAsksForAdmins] = useState(false)
  const send = async (values: UserFormValues) => {
    store.submitFormValues(values)
    await store.sendForm()
  }
  const submit = async () => {
    let isWrong = false
    await form.handleSubmit(
      async values => {
        if (accountType === AccountType.Company && !values.admins.length) setAsksForAdmins(true)
        else await send(values)
      },
      errors => {
        isWrong = true
        openFault(errors)
      },
    )()
    if (isWrong) setFailures(failures + 1) // by now the fields show what is wrong
  }

  const parts: FormParts = { store, form, switchPrivacy }
  const { firstError, firstErrorNotificationType, shiftError } = store
  return (
    <UserDataStoreContext value={store}>
      <AccountFormContext value={parts}>
        {firstError && (
          <Notification type={firstErrorNotificationType} isFlash={firstError.flash} onClose={shiftError}>
            {t.text(firstError.message, firstError.options)}
          </Notification>
        )}
        <div ref={box}>
          <Form className={classNames(styles.form, 'userDataForm')} onSubmit={submit}>
            <AccountTypeField onChosen={() => form.reset(createStartValues(store))} />
            <FormFields
              key={accountType}
              required={entries.filter(isRequired)}
              optional={optional}
              isOpen={isOpen}
              onToggle={() => show(!isOpen)}
            >
              <TermsField />
              <div className={classNames(controls.controls, styles.told)}>
                <Button
                  theme={ButtonTheme.Secondary}
                  icon="times"
                  onClick={() => (isDirty ? setAsksToLeave(true) : startAgain())}
                >
                  {t('buttons.start_again')}
                </Button>
                <Button type="submit" icon="swift" disabled={processing}>
                  {t('buttons.create_account')}
                </Button>
              </div>
            </FormFields>
          </Form>
        </div>
        {published === 'asking' && (
          <ConfirmModal info description={t('modal.change_privacy_warning')} onConfirm={() => setPublished('known')} />
        )}
        {asksToLeave && (
          <ConfirmModal
            warning
            title={t('headers.content.clear_message')}
            onCancel={() => setAsksToLeave(false)}
            onConfirm={startAgain}
          />
        )}
        {asksForAdmins && (
          <NoAdminsModal
            onChoose={() => {
              setAsksForAdmins(false)
              box.current?.querySelector('[data-field="admins"]')?.scrollIntoView({ block: 'center' })
            }}
            onGoOn={() => {
              setAsksForAdmins(false)
              void send(form.getValues())
            }}
          />
        )}
        {userProfileStore.oUserId && <ProfilePreviewModal store={userProfileStore} />}
      </AccountFormContext>
    </UserDataStoreContext>
  )
})
