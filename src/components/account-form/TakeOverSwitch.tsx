import { observer } from 'mobx-react-lite'
import { useEffect, useId, useState } from 'react'
import { COMPANY_FIELDS, UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import type { TextKey } from 'src/core/language/i18n'
import { readCompanyValues } from 'src/stores/user-data/company-values'
import type { UserFormValues } from 'src/stores/user-data/form-values'
import { Toggle } from '../UI/Switcher/Toggle'
import { useTranslation } from '../UI/use-translation'
import { useAccountForm } from './account-form'

type Props = { slug: UseCompanyInfoSlug; label: TextKey }

/** While it is on, the company's values stand in place of the account's own, which come back afterwards. */
const TakeOverSwitch = observer(function TakeOverSwitch({ slug, label }: Props) {
  const t = useTranslation()
  const { store, form, editing } = useAccountForm()
  const company = store.companyProfile.profile
  const isOn = store.useCompanyInfoSlugs.has(slug)
  const [isTouched, setIsTouched] = useState(store.isExistingData)
  const showsHidden = Boolean(editing?.adminMode)

  // Whoever registers need not type what the company has said already.
  useEffect(() => {
    if (company && !isTouched) store.addUseCompanyInfoSlug(slug)
  }, [company, isTouched, slug, store])

  useEffect(() => {
    const { accountType } = store
    if (!isOn || !company || !accountType) return
    const fields = COMPANY_FIELDS[slug]
    const fill = (values: Partial<UserFormValues>) => {
      for (const field of fields) form.setValue(field, values[field] as UserFormValues[typeof field])
      for (const field of fields) form.clearErrors(field)
    }
    const own = Object.fromEntries(fields.map(field => [field, form.getValues(field)]))
    fill(readCompanyValues(slug, company, accountType, showsHidden))
    store.addUseCompanyInfoFields(fields)
    return () => {
      if (store.accountType !== accountType) return // the form has been emptied for somebody else, or something else
      fill(own)
      store.submitFormValues(own) // whoever comes back from the next step finds what they had typed
      store.removeUseCompanyInfoFields(fields)
    }
  }, [isOn, company, slug, showsHidden, form, store])

  const id = useId()
  if (!store.formValues.company.length) return null
  return (
    <Toggle
      name={id}
      labelFirst
      label={t(label)}
      value={isOn}
      onChange={value => {
        setIsTouched(true)
        if (value) store.addUseCompanyInfoSlug(slug)
        else store.removeUseCompanyInfoSlug(slug)
      }}
    />
  )
})

// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const CompanyAddressSwitch = () => (
  <TakeOverSwitch slug={UseCompanyInfoSlug.Address} label="headers.content.use_company_address" />
)
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const CompanyInfoSwitch = () => (
  <TakeOverSwitch slug={UseCompanyInfoSlug.AdditionalInfo} label="headers.content.use_company_info" />
)
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const CompanySectorsSwitch = () => (
  <TakeOverSwitch slug={UseCompanyInfoSlug.EconomySectors} label="headers.content.use_company_info" />
)
