/*
 * Draws the account fields whose rules, options or behaviour depend on the form, the store or the
 * language, so that a plain row can't describe them. The components take form and store from
 * useAccountForm and affect each other only through the form's values: choosing a country empties
 * the region, and the list of regions follows the country. The privacy field also keeps the last
 * accepted choice, to return to it when a warning is declined.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { useController, useWatch } from 'react-hook-form'
import { AccountType } from 'src/core/accounts/account-types'
import { i18n, type TextKey } from 'src/core/language/i18n'
import { getDateLocaleFormat } from 'src/core/time/date-text'
import { ProfilePrivacy } from 'src/stores/user-data/account-options'
import { ConnectedController } from '../forms/ConnectedController'
import { EARLIEST_BIRTH_DATE } from '../forms/form-rules'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { LockableDatePicker, LockableSelect } from '../UI/lockable-fields/lockable-fields'
import { createPartHook } from '../UI/part'
import { Toggle } from '../UI/Switcher/Toggle'
import { useTranslation } from '../UI/use-translation'
import { getLock, useAccountForm } from './account-form'
import { DataField } from './DataField'
import { createRow, getLabel, getRules } from './field-rows'
import { TwoFactorSwitch } from './TwoFactorSwitch'

/**
 * Made once for the module, so the date picker gets the same object as `max` on every render.
 */
const today = new Date()
/**
 * Both rows are made at import and serve every account type, with the label of a private account.
 */
const COUNTRY_ROW = createRow('country', AccountType.Private)
const REGION_ROW = createRow('region', AccountType.Private)

/**
 * The rule of this field is a function: each render calls it with the date format of the current
 * language, so that typed dates are checked in the form in which they are shown.
 */
export const DateOfBirthField = observer(function DateOfBirthField() {
  const t = useTranslation()
  const parts = useAccountForm()
  const { form } = parts
  return (
    <ConnectedController
      as={LockableDatePicker}
      control={form.control}
      rules={getRules('dateOfBirth')(getDateLocaleFormat(i18n.language))}
      componentProps={{
        name: 'dateOfBirth',
        label: t(getLabel('dateOfBirth', parts.store.accountType)),
        min: EARLIEST_BIRTH_DATE,
        max: today,
        keepsWrong: true,
        ...getLock(parts, 'dateOfBirth'),
      }}
    />
  )
})

/** The regions of all countries are a large table. */
const useRegions = createPartHook(() => import('src/core/places/regions'))

/**
 * A region belongs to one country's list, so a newly chosen country must empty it; otherwise the
 * form would keep a region that the new list may not have.
 */
export const CountryField = observer(function CountryField() {
  const { form } = useAccountForm()
  return <DataField row={COUNTRY_ROW} more={{ onChosen: () => form.setValue('region', '') }} />
})

export const RegionField = observer(function RegionField() {
  const { store, form } = useAccountForm()
  const country = useWatch({ control: form.control, name: 'country' })
  // False while no country is chosen, when the table isn't needed yet.
  const { part } = useRegions(country !== '')
  // Empty while the table loads and for a country without regions; either way the select below is
  // disabled.
  const options = part?.REGION_OPTIONS[country] ?? []
  // A hidden country hides it, too.
  const lock = store.privateFields.includes('country') && { onLockButtonClick: undefined }
  // `lock` is false while the country is visible; DataField then gets undefined instead.
  return <DataField row={REGION_ROW} more={{ options, disabled: !options.length }} lock={lock || undefined} />
})

const { Private, CompanyMembers, DepartmentMembers } = ProfilePrivacy

/** Whoever hides a profile learns what that means before. */
function findWarning(privacy: string, type: AccountType | null): TextKey | undefined {
  // Hiding the profile from everybody is warned about for every account type; CompanyMembers only
  // for departments and business users. A company that picks CompanyMembers is asked nothing.
  if (privacy === Private) return 'headers.dialogs.incognito_select_warn'
  if (privacy !== CompanyMembers) return undefined
  if (type === AccountType.Department) return 'headers.dialogs.org_member_select_warn_division'
  return type === AccountType.BusinessUser ? 'headers.dialogs.org_member_select_warn_member' : undefined
}

/**
 * A choice enters the form at once, while `accepted` lags behind until it is confirmed; the dialog
 * is open as long as the two differ and a warning exists. From Public to Private, confirming makes
 * Private the accepted value, and cancelling writes Public back into the form, which closes the
 * dialog as well.
 */
export const PrivacyField = observer(function PrivacyField() {
  const t = useTranslation()
  const parts = useAccountForm()
  const { store, form } = parts
  const { isDepartmentSelected } = store
  const { field } = useController({ control: form.control, name: 'privacy' })
  const { value, onChange } = field
  // What the form starts with counts as accepted, so opening a profile that is already hidden
  // raises no warning.
  const [accepted, setAccepted] = useState(value)
  const warning = value === accepted ? undefined : findWarning(value, store.accountType)
  // What needs no warning counts at once: a cancelled choice leads back to it.
  if (value !== accepted && !warning) setAccepted(value)

  // The option for department members is offered only while a department is selected. If the
  // department goes, a value chosen earlier would no longer be in the list.
  const isOrphaned = value === DepartmentMembers && !isDepartmentSelected
  useEffect(() => {
    // An empty value needs no warning and so becomes the accepted one; a warning cancelled after
    // that falls back to Public.
    if (isOrphaned) onChange('')
  }, [isOrphaned, onChange])
  return (
    <>
      <ConnectedController
        as={LockableSelect}
        control={form.control}
        rules={getRules('privacy')}
        componentProps={{
          name: 'privacy',
          label: t(getLabel('privacy', store.accountType)),
          options: store.privacyOptions.filter(option => isDepartmentSelected || option.value !== DepartmentMembers),
          ...getLock(parts, 'privacy'),
        }}
      />
      {warning && (
        <ConfirmModal
          warning
          alignLeft
          description={t(warning)}
          onConfirm={() => setAccepted(value)}
          onCancel={() => onChange(accepted || ProfilePrivacy.Public)}
        />
      )}
    </>
  )
})

/** How others reach the account, and how its owner gets in. An administrator decides neither. */
export const SecurityField = observer(function SecurityField() {
  const t = useTranslation()
  const { form, editing } = useAccountForm()
  // Has to stand before the early return: React needs the same hooks in the same order on every
  // render, with adminMode or without.
  const { field } = useController({ control: form.control, name: 'cwc' })
  if (editing?.adminMode) return null
  return (
    <>
      <Toggle
        labelFirst
        label={t('content.labels.communication_with_consent')}
        description={t('content.descriptions.cwc_info')}
        value={field.value}
        onChange={field.onChange}
      />
      {editing && <TwoFactorSwitch />}
    </>
  )
})
