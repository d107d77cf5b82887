import { observer } from 'mobx-react-lite'
import { useEffect, useRef, useState } from 'react'
import { useController, useWatch } from 'react-hook-form'
import { AccountType } from 'src/core/account-types'
import { i18n } from 'src/core/i18n'
import { getDateLocaleFormat } from 'src/core/time/date-text'
import { ProfilePrivacy } from 'src/stores/user-data/account-options'
import { ConnectedController } from '../forms/ConnectedController'
import { EARLIEST_BIRTH_DATE, FORM_RULES } from '../forms/form-rules'
import { ConfirmModal } from '../UI/ConfirmModal/ConfirmModal'
import { LockableDatePicker, LockableSelect } from '../UI/Lockable/lockable-fields'
import { createPartHook } from '../UI/part'
import { Toggle } from '../UI/Switcher/Toggle'
import { useTranslation } from '../UI/use-translation'
import { getLock, useAccountForm } from './account-form'

const today = new Date()

export const DateOfBirthField = observer(function DateOfBirthField() {
  const t = useTranslation()
  const parts = useAccountForm()
  const { form } = parts
  return (
    <ConnectedController
      as={LockableDatePicker}
      control={form.control}
      rules={FORM_RULES.birthDate(getDateLocaleFormat(i18n.language))}
      componentProps={{
        name: 'dateOfBirth',
        label: t('forms.labels.date_of_birth'),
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

export const RegionField = observer(function RegionField() {
  const t = useTranslation()
  const parts = useAccountForm()
  const { store, form } = parts
  const country = useWatch({ control: form.control, name: 'country' })
  const { part } = useRegions(country !== '')
  const options = part?.REGION_OPTIONS[country] ?? []

  const before = useRef(country)
  useEffect(() => {
    if (before.current === country) return
    before.current = country
    form.setValue('region', '')
  }, [country, form])

  return (
    <ConnectedController
      as={LockableSelect}
      control={form.control}
      rules={FORM_RULES.region}
      componentProps={{
        name: 'region',
        label: t('forms.labels.region'),
        options,
        isSearchable: true,
        disabled: options.length === 0,
        ...getLock(parts, 'region'),
        // A hidden country hides it, too.
        ...(store.privateFields.includes('country') && { onLockButtonClick: undefined }),
      }}
    />
  )
})

/** Whoever hides a profile learns what that means before. */
const isWarnedOf = (privacy: string, type: AccountType | null) =>
  privacy === ProfilePrivacy.Private && type === AccountType.Private

export const PrivacyField = observer(function PrivacyField() {
  const t = useTranslation()
  const parts = useAccountForm()
  const { store, form } = parts
  const { field } = useController({ control: form.control, name: 'privacy' })
  const [accepted, setAccepted] = useState(field.value)
  const isAsking = field.value !== accepted && isWarnedOf(field.value, store.accountType)
  return (
    <>
      <ConnectedController
        as={LockableSelect}
        control={form.control}
        rules={FORM_RULES.accountPrivacy}
        componentProps={{
          name: 'privacy',
          label: t('forms.labels.privacy'),
          options: store.privacyOptions,
          ...getLock(parts, 'privacy'),
        }}
      />
      {isAsking && (
        <ConfirmModal
          warning
          alignLeft
          description={t('headers.dialogs.incognito_select_warn')}
          onConfirm={() => setAccepted(field.value)}
          onCancel={() => field.onChange(accepted || ProfilePrivacy.Public)}
        />
      )}
    </>
  )
})

/** Whether others have to ask before they write or call. */
export const SecurityField = observer(function SecurityField() {
  const t = useTranslation()
  const { field } = useController({ control: useAccountForm().form.control, name: 'cwc' })
  return (
    <Toggle
      name="cwc"
      labelFirst
      label={t('content.labels.communication_with_consent')}
      description={t('content.descriptions.cwc_info')}
      value={field.value}
      onChange={field.onChange}
    />
  )
})
