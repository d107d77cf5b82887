/*
 * Leads through the deletion of an account, one dialog at a time. The deletion object of the store
 * holds the step, the refusal and the busy flag. DeletionDialogs looks up the component of the
 * present step in STEPS, and the step answers by calling a method of that object, such as confirm,
 * goOn, enterPassword or cancel. What is typed or picked stays in the step component until it is
 * submitted, and is lost when the step is left.
 */
import { observer } from 'mobx-react-lite'
import { type ComponentType, useState } from 'react'
import { useController, useForm } from 'react-hook-form'
import { AccountType } from 'src/core/accounts/account-types'
import type { TextKey } from 'src/core/language/i18n'
import { DeletionAction, DeletionStep } from 'src/stores/user-data/account-deletion'
import type { EditProfileStore } from 'src/stores/user-data/edit-profile-store'
import { attempt } from '../attempt'
import { FORM_MODE } from '../account-form/form-mode'
import { FORM_RULES } from '../forms/form-rules'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { Form } from '../UI/Form/Form'
import { PasswordInput } from '../UI/PasswordInput/PasswordInput'
import { RadioButtonGroup } from '../UI/RadioButton/RadioButtonGroup'
import { Select } from '../UI/Select/Select'
import { TextArea } from '../UI/TextArea/TextArea'
import { useTranslation } from '../UI/use-translation'
import { Dialog, Refusal } from './Dialog'
import styles from './Dialog.module.css'

/**
 * The steps share these props so that STEPS can hold them under one type; onDone is used by Done
 * alone.
 */
type StepProps = { store: EditProfileStore; onDone?: () => void }

/** What is asked, and said, before an account is deleted. */
export const DeletionDialogs = observer(function DeletionDialogs(props: StepProps) {
  // cancel is taken off its object here, as are goOn and chooseForMembers further down, so they
  // have to work without being called as methods.
  const { oStep, oRefusal, cancel } = props.store.deletion
  const t = useTranslation()
  // Tested for truth, so no member of DeletionStep may have the value 0.
  if (oStep) {
    const Step = STEPS[oStep]
    return <Step {...props} />
  }
  // Without a step the refusal gets a dialog of its own. During a step that shows Answers it
  // appears there, above the buttons.
  return oRefusal && <ConfirmModal error description={t.text(oRefusal.message, oRefusal.options)} onConfirm={cancel} />
})

const Confirm = observer(function Confirm({ store }: StepProps) {
  const t = useTranslation()
  // A reason is asked for only when the account is somebody else's and not a company's; otherwise
  // confirm gets the untouched empty draft.
  const { deletion, isOwn, accountType } = store
  const [reason, setReason] = useState('')
  return (
    <Dialog
      title={t(isOwn ? 'headers.dialogs.deletion_title' : 'headers.dialogs.deletion_title_for_admin')}
      text={
        <>
          {t('modal.deletion_description')} {t(isOwn ? 'modal.deletion_own_data' : 'modal.deletion_others_data')}
          <b>{t('modal.deletion_note')}</b>
        </>
      }
      onClose={deletion.cancel}
    >
      <Form className={styles.fields} onSubmit={() => deletion.confirm(reason.trim())}>
        {!isOwn && accountType !== AccountType.Company && (
          <TextArea name="reason" label={t('forms.labels.reason_for_deletion')} value={reason} onChange={setReason} />
        )}
        <Answers store={store} />
      </Form>
    </Dialog>
  )
})

/** A press here does more than to close the dialog, and says so. */
const Answers = observer(function Answers({ store, isReady = true }: StepProps & { isReady?: boolean }) {
  const t = useTranslation()
  // oBusy disables both buttons, so a running request is neither repeated nor cancelled from here.
  // isReady concerns the submit button alone and goes into a separate prop, so a step must still
  // check its values on submit.
  const { oBusy, oRefusal, cancel } = store.deletion
  return (
    <>
      <Refusal entry={oRefusal} />
      <ConfirmControls
        className={styles.answers}
        disabled={oBusy}
        cancelDisabled={oBusy}
        pseudoDisabled={!isReady}
        cancelText={t('buttons.cancel')}
        submitText={t('buttons.delete')}
        onCancel={cancel}
      />
    </>
  )
})

/**
 * There is no way on from this step: even confirming calls cancel.
 */
const Refused = observer(function Refused({ store }: StepProps) {
  const t = useTranslation()
  return (
    <ConfirmModal description={t('flash.errors.organization_super_admin_deletion')} onConfirm={store.deletion.cancel} />
  )
})

const Company = observer(function Company({ store }: StepProps) {
  const t = useTranslation()
  const { oDependants, goOn, cancel } = store.deletion
  const { departments, businessUsers: business } = oDependants
  // The text names only what exists: 2 departments and 0 business users take the first key, 2 and
  // 5 the second, 0 and 5 the third.
  const key = !business
    ? 'modal.company_info_deleted_departments'
    : departments
      ? 'modal.company_info_deleted'
      : 'modal.company_info_deleted_business'
  return (
    <ConfirmModal warning description={t(key, { departments, business })} onCancel={cancel} onConfirm={attempt(goOn)} />
  )
})

const Password = observer(function Password({ store }: StepProps) {
  const t = useTranslation()
  const { deletion } = store
  // handleSubmit checks the rules itself, so enterPassword isn't reached with a password that
  // breaks them, however the button looks.
  const { control, handleSubmit, formState } = useForm({ ...FORM_MODE, defaultValues: { password: '' } })
  // The form keeps the value under password, although the input is named currentPassword: the
  // handlers in field are bound to the name given here.
  const { field, fieldState } = useController({ name: 'password', control, rules: FORM_RULES.password })
  return (
    <Dialog
      title={t('headers.dialogs.password_confirmation')}
      text={t('modal.password_confirmation')}
      onClose={deletion.cancel}
    >
      <Form className={styles.fields} onSubmit={handleSubmit(({ password }) => deletion.enterPassword(password))}>
        <PasswordInput
          {...field}
          name="currentPassword"
          autoFocus
          required
          label={t('forms.labels.password')}
          error={fieldState.error?.message}
        />
        <Answers store={store} isReady={formState.isValid} />
      </Form>
    </Dialog>
  )
})

/**
 * What can happen to the members of a department. CompanyReassign passes the filter in Department
 * in every case, so the default choice is always on offer.
 */
const MEMBER_OPTIONS: { id: string; label: TextKey; value: DeletionAction }[] = [
  { id: 'company_reassign', label: 'forms.labels.assign_to_company', value: DeletionAction.CompanyReassign },
  { id: 'delete', label: 'forms.labels.delete_all', value: DeletionAction.Delete },
  { id: 'reassign', label: 'forms.labels.reassign', value: DeletionAction.Reassign },
]

const Department = observer(function Department({ store }: StepProps) {
  const t = useTranslation()
  const { oDependants, otherDepartments, chooseForMembers, cancel } = store.deletion
  const { control, handleSubmit, watch, formState } = useForm({
    ...FORM_MODE,
    defaultValues: { action: DeletionAction.CompanyReassign as string, heir: '' },
  })
  const action = useController({ name: 'action', control })
  // An heir may have been picked before somebody changed to another action; it is passed on only
  // while this is true.
  const isMoving = watch('action') === DeletionAction.Reassign
  // The rule for the heir holds only while its select is shown. With empty rules the other actions
  // are valid without one.
  const heir = useController({ name: 'heir', control, rules: isMoving ? FORM_RULES.department : {} })
  // Delete drops out if the department has super admins, Reassign if there is no other department.
  // With 1 super admin and no other department, only CompanyReassign is left.
  const items = MEMBER_OPTIONS.filter(
    ({ value }) =>
      (value !== DeletionAction.Delete || !oDependants.superAdmins) &&
      (value !== DeletionAction.Reassign || otherDepartments.length > 0),
  )
  // Serves both as the title of the dialog and as the label of the radio buttons.
  const question = t('headers.dialogs.delete_department', { departmentAssignUsers: oDependants.businessUsers })
  return (
    <Dialog title={question} onClose={cancel}>
      <Form
        className={styles.fields}
        onSubmit={handleSubmit(values =>
          chooseForMembers(values.action as DeletionAction, isMoving ? values.heir : undefined),
        )}
      >
        <RadioButtonGroup {...action.field} label={question} items={items} />
        {isMoving && (
          <Select
            {...heir.field}
            required
            label={t('forms.labels.choose_department')}
            options={otherDepartments}
            error={heir.fieldState.error?.message}
          />
        )}
        <Answers store={store} isReady={formState.isValid} />
      </Form>
    </Dialog>
  )
})

/**
 * Account types without an entry, a company for instance, get the text delete_user in Done.
 */
const DONE: Partial<Record<AccountType, TextKey>> = {
  [AccountType.Department]: 'headers.dialogs.delete_department_by_admin',
  [AccountType.BusinessUser]: 'headers.dialogs.delete_business_by_admin',
}

const Done = observer(function Done({ store, onDone }: StepProps) {
  const t = useTranslation()
  return (
    <ConfirmModal
      title={t('headers.dialogs.deletion_info')}
      description={t(DONE[store.accountType!] ?? 'headers.dialogs.delete_user')}
      onConfirm={() => {
        // cancel also ends a deletion that is complete. It runs before onDone, which the owner may
        // leave out.
        store.deletion.cancel()
        onDone?.()
      }}
    />
  )
})

/**
 * Stands below the steps because they are constants and must exist when this object is built;
 * DeletionDialogs can name it earlier, as it reads it only when rendering. The Record type makes a
 * step without a component a compile error.
 */
const STEPS: Record<DeletionStep, ComponentType<StepProps>> = {
  [DeletionStep.Confirm]: Confirm,
  [DeletionStep.Refused]: Refused,
  [DeletionStep.Company]: Company,
  [DeletionStep.Department]: Department,
  [DeletionStep.Password]: Password,
  [DeletionStep.Done]: Done,
}
