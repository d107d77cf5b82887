/*
 * Draws the form that edits an existing account. What is typed is held by React Hook Form until it
 * is submitted, while privacy switches go straight to EditProfileStore; both count as unsaved
 * changes. Saving copies the values into the store, lets the store send them and then calls
 * onSaved. Contexts hand the store and the form down to the fields. Unsaved changes make leaving
 * ask first and keep an outdated form from being reloaded.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, type RefObject, useEffect, useId, useState } from 'react'
import { useForm } from 'react-hook-form'
import { AccountType } from 'src/core/accounts/account-types'
import type { EditProfileStore } from 'src/stores/user-data/edit-profile-store'
import type { UserField, UserFormValues } from 'src/stores/user-data/form-values'
import { AccountFormContext, type AdminMode } from '../account-form/account-form'
import formStyles from '../account-form/AccountForm.module.css'
import { AvatarField } from '../account-form/AvatarField'
import { FormFields, OptionalFields } from '../account-form/FormFields'
import { FormNotice } from '../account-form/FormNotice'
import { FORM_MODE } from '../account-form/form-mode'
import { SendingLoader } from '../account-form/SendingLoader'
import { useAccountFields } from '../account-form/use-account-fields'
import { attempt } from '../attempt'
import { FieldPrefixContext, UserDataStoreContext } from '../forms/field-access'
import { classNames } from '../UI/class-names'
import { ConfirmControls } from '../UI/ConfirmControls/ConfirmControls'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { Form } from '../UI/Form/Form'
import { LinkButton } from '../UI/LinkButton/LinkButton'
import { PanelTitle, SubHeader } from '../UI/SubHeader/SubHeader'
import { useTranslation } from '../UI/use-translation'
import { ProfileBadge } from './ProfileBadge'
import styles from './ProfileForm.module.css'
import { ProfilePreviewModal } from './ProfilePreviewModal'

export type ProfileFormProps = {
  store: EditProfileStore
  /** Somebody in a company that one administers. */
  adminMode?: AdminMode
  title: string
  /** Beside the title. */
  actions?: ReactNode
  onClose: () => void
  /** The account asks to belong to the company: it is approved by saving, or declined. */
  onDecline?: () => unknown
  /** The server holds what the form shows. */
  onSaved: () => unknown
}

const REVEAL_DELAY_MS = 100

/** The keyboard of a phone takes half the window: what is being typed stays in sight. */
function useFocusInSight(box: RefObject<HTMLElement | null>) {
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    const reveal = () => {
      // Focus is looked up when the timer fires, not when the window was resized, so a field that
      // was entered in between counts. Fields outside the box are left alone.
      const field = document.activeElement
      if (field?.matches('input, textarea') && box.current?.contains(field)) field.scrollIntoView({ block: 'nearest' })
    }
    // Each resize event starts the wait again, so a run of them ends in a single scroll, 100 ms
    // after the last one.
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(reveal, REVEAL_DELAY_MS)
    }
    window.addEventListener('resize', wait)
    // The timer is cleared too, otherwise a pending scroll could still run after the form has
    // gone.
    return () => {
      clearTimeout(timer)
      window.removeEventListener('resize', wait)
    }
  }, [box])
}

/** People who belong to a company don't decide on the account alone, and only a company ends itself. */
function mayDelete({ isOwn, accountType, _session }: EditProfileStore) {
  // The link to delete a company is there for the company itself and for a session whose own
  // account is a company.
  if (accountType === AccountType.Company)
    return isOwn || _session.cFormattedUserData?.accountType === AccountType.Company
  // For the other types it depends on who looks: a business user sees no link on their own
  // profile, but whoever edits that user from another account does. On one's own profile only a
  // private account has it.
  return !isOwn || accountType === AccountType.Private
}

/** An account that exists, changed in place. */
export const ProfileForm = observer(function ProfileForm(props: ProfileFormProps) {
  const id = useId()
  const { store, adminMode, title, actions, onClose, onDecline, onSaved } = props
  const t = useTranslation()
  const { accountType, userProfileStore, processing, lock, deletion } = store
  // Only the value of the first render is kept, so later changes in the store don't disturb what
  // is being typed. New starting values need a new mount, which ViewEditProfile brings about
  // through its key.
  const [start] = useState(store.formValues)
  const form = useForm<UserFormValues>({ ...FORM_MODE, defaultValues: start })
  const { isDirty } = form.formState // React Hook Form notes only what is read while drawing
  const { box, required, optional, isOpen, show, submit } = useAccountFields(store, form)
  useFocusInSight(box)

  const { privateEmail, corporateEmail } = store.formValues
  // The two addresses can change in the store while the form is open. Resetting just these fields
  // with a new default shows the new address without marking the form as dirty, and leaves the
  // other typed values as they are.
  useEffect(() => {
    form.resetField('privateEmail', { defaultValue: privateEmail })
    form.resetField('corporateEmail', { defaultValue: corporateEmail })
  }, [form, privateEmail, corporateEmail])

  // The first field decides for the whole group, so that its members end up alike: if the first is
  // private and the second is not, both become public.
  const switchPrivacy = (...fields: UserField[]) => {
    const isPrivate = store.privateFields.includes(fields[0])
    for (const field of fields) store.setFieldPrivacy(field, !isPrivate)
  }
  // Bridges the time after sendForm in which onSaved still runs, so that the loader stays and the
  // buttons remain disabled.
  const [isFinishing, setIsFinishing] = useState(false)
  const isBusy = processing || isFinishing
  const send = async (values: UserFormValues) => {
    // sendForm takes no arguments and sends what the store holds, so the values have to be there
    // first.
    store.submitFormValues(values)
    // When sending did not succeed, onSaved is not called and the form stays as it was typed.
    if (!(await store.sendForm())) return
    setIsFinishing(true)
    await onSaved()
    setIsFinishing(false)
  }

  // With onDecline given, the second button of the foot asks this question, and only the close
  // button of the header still goes through leave. Neither question is drawn once the account is
  // gone; that message takes their place.
  const [asksToDecline, setAsksToDecline] = useState(false)
  const [asksToLeave, setAsksToLeave] = useState(false)
  // React Hook Form knows nothing of the switches kept in the store, so both have to be asked.
  const isChanged = isDirty || store.hasNewSwitches
  const leave = () => (isChanged ? setAsksToLeave(true) : onClose())
  useEffect(() => {
    // The store is told as well, and the cleanup takes the mark back, so that a form that was
    // unmounted with changes doesn't leave it set.
    store.setIsChanged(isChanged)
    return () => store.setIsChanged(false)
  }, [isChanged, store])
  // Nobody needs to be told who has changed nothing here.
  const isReplaced = store.isOutdated && !isChanged
  // A form with changes only shows the notice and keeps what was typed. If the changes are undone
  // by hand, isReplaced turns true and the reload follows then.
  useEffect(() => {
    if (isReplaced) void store.load()
  }, [isReplaced, store])
  return (
    <UserDataStoreContext value={store}>
      <AccountFormContext value={{ store, form, switchPrivacy, editing: { store, adminMode } }}>
        <SubHeader onClose={leave}>
          <PanelTitle>{title}</PanelTitle>
          {actions}
        </SubHeader>
        <FormNotice store={store} />
        <FieldPrefixContext value={id}>
          <Form className={classNames(styles.panel, 'userDataForm')} onSubmit={() => submit(send)}>
            <div ref={box} className={styles.scroll}>
              <div className={classNames(formStyles.account, formStyles.box)}>
                {isBusy && <SendingLoader />}
                {lock.isLocked && (
                  <p role="status" className={styles.notice}>
                    {t('flash.errors.changes_locked')}
                  </p>
                )}
                {store.isOutdated && (
                  <p role="status" className={styles.notice}>
                    {t('content.descriptions.changed_meanwhile')}
                  </p>
                )}
                <div className={formStyles.form}>
                  <div className={formStyles.lead}>
                    <AvatarField />
                    <ProfileBadge
                      className={formStyles.badge}
                      accountType={accountType ?? undefined}
                      quorlId={store.quorlId}
                      inviterId={store.inviterId}
                    />
                  </div>
                  <FormFields entries={required} />
                </div>
                <OptionalFields entries={optional} isOpen={isOpen} onToggle={() => show(!isOpen)} />
                {mayDelete(store) && (
                  <LinkButton className={styles.destroy} disabled={lock.isLocked} onClick={attempt(deletion.start)}>
                    {t('buttons.delete_account')}
                  </LinkButton>
                )}
              </div>
            </div>
            <ConfirmControls
              className={styles.foot}
              disabled={isBusy}
              cancelText={onDecline && t('buttons.decline')}
              submitText={onDecline && t('buttons.approve')}
              onCancel={onDecline ? () => setAsksToDecline(true) : leave}
            />
          </Form>
        </FieldPrefixContext>
        {store.isGone && <ConfirmModal title={t('headers.dialogs.deletion_info')} onConfirm={onClose} />}
        {asksToDecline && onDecline && !store.isGone && (
          <ConfirmModal
            warning
            title={t('modal.decline_request_title')}
            description={t('modal.decline_request_desc')}
            onCancel={() => setAsksToDecline(false)}
            onConfirm={() => {
              // Closed before the call, so the question is gone whatever onDecline does.
              setAsksToDecline(false)
              onDecline()
            }}
          />
        )}
        {asksToLeave && !store.isGone && (
          <ConfirmModal
            warning
            title={t('modal.leave_unsaved')}
            onCancel={() => setAsksToLeave(false)}
            onConfirm={onClose}
          />
        )}
        {userProfileStore.oUserId && <ProfilePreviewModal store={userProfileStore} />}
      </AccountFormContext>
    </UserDataStoreContext>
  )
})
