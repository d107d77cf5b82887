/*
 * Lets the user pick a company and, for a business user, a department of that company. Both values
 * live in the react-hook-form state; they are watched here and copied to the store after each
 * change. The first chosen company narrows the department search, and choosing a company empties
 * the department, so the two can't contradict each other.
 */
import { observer } from 'mobx-react-lite'
import { type ComponentProps, useEffect, useMemo } from 'react'
import { useWatch } from 'react-hook-form'
import { AccountType } from 'src/core/accounts/account-types'
import { SearchModeType } from 'src/stores/search/search-mode'
import { UserDataStore } from 'src/stores/user-data/user-data-store'
import { AssignUserInput } from '../contacts/AssignUser/AssignUserInput'
import { ConnectedController } from '../forms/ConnectedController'
import { useTranslation } from '../UI/use-translation'
import styles from './AccountForm.module.css'
import { useAccountForm } from './account-form'
import { getLabel, getRules } from './field-rows'

/**
 * Kept outside the component because it never changes; every render hands the input the same
 * object.
 */
const COMPANY_SEARCH = { type: SearchModeType.AssignCompany }

/** Whom the account belongs to: a company, and somebody who works there may name a department. */
export const AssignmentField = observer(function AssignmentField() {
  const t = useTranslation()
  const { store, form, editing } = useAccountForm()
  const [company, department] = useWatch({ control: form.control, name: ['company', 'department'] })
  // Runs after the first render and again whenever either value changes, so code that reads the
  // store's form values also sees what was picked here.
  useEffect(() => store.submitFormValues({ company, department }), [store, company, department])

  const [chosen] = company
  // The search mode is a new object only when the company changes. With no company chosen,
  // `chosen` is undefined and the department input below is disabled, so nobody searches without a
  // company.
  const departmentSearch = useMemo(() => ({ type: SearchModeType.AssignDepartment, company: chosen }), [chosen])
  const shared = {
    removeText: t('forms.labels.remove_action'),
    viewText: t('forms.labels.view_profile_action'),
    onProfileClick: ({ id }) => void store.userProfileStore.openProfile(id),
  } satisfies Partial<ComponentProps<typeof AssignUserInput>>
  return (
    <div className={styles.fields}>
      <ConnectedController
        as={CompanyInput}
        control={form.control}
        // Whose company is gone can still change their profile.
        rules={editing ? {} : getRules('company')}
        componentProps={{
          ...shared,
          name: 'company',
          title: t(getLabel('company', store.accountType)),
          buttonText: t('forms.labels.select_company'),
          modalTitle: t('forms.labels.add_company'),
          maxUsersAmount: UserDataStore.MAX_ASSIGNED_COMPANIES_AMOUNT,
          searchMode: COMPANY_SEARCH,
          // Whom a company has left, or never taken, can ask another one.
          disabled: Boolean(editing?.store.currentUserData?.attributes.company_id?.value),
          handleTriggerValidate: () => void form.trigger('company'),
          // The old department belonged to the previous company, so it is replaced by an empty
          // list.
          onChosen: () => form.setValue('department', []),
        }}
      />
      {store.accountType === AccountType.BusinessUser && (
        <ConnectedController
          as={AssignUserInput}
          control={form.control}
          rules={getRules('department')}
          componentProps={{
            ...shared,
            name: 'department',
            title: t(getLabel('department', store.accountType)),
            buttonText: t('forms.labels.select_department'),
            modalTitle: t('forms.labels.add_department'),
            maxUsersAmount: UserDataStore.MAX_ASSIGNED_DEPARTMENTS_AMOUNT,
            searchMode: departmentSearch,
            disabled: !chosen,
            handleTriggerValidate: () => void form.trigger('department'),
          }}
        />
      )}
    </div>
  )
})

type CompanyInputProps = ComponentProps<typeof AssignUserInput> & { onChosen: () => void }

/** A department belongs to one company. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
const CompanyInput = ({ onChosen, onChange, ...props }: CompanyInputProps) => (
  <AssignUserInput
    {...props}
    onChange={company => {
      // The department is emptied before the new company reaches the form. This runs on every
      // change of the company, its removal included.
      onChosen()
      onChange?.(company)
    }}
  />
)
