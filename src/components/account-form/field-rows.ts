import type { ElementType } from 'react'
import type { TextKey } from 'src/core/i18n'
import { COUNTRIES, getPlaceLabel } from 'src/core/places/places'
import { SPOKEN_LANGUAGE_OPTIONS } from 'src/core/places/spoken-languages'
import { Gender } from 'src/core/record-enums'
import type { UserField } from 'src/stores/user-data/form-values'
import type { UserDataValidatorStore } from 'src/stores/user-data/user-data-validator-store'
import { AccountPhoneInput } from './AccountPhoneInput'
import { DependentSelect } from './DependentSelect'
import { type FieldRules, FORM_RULES } from '../forms/form-rules'
import {
  LockableInput,
  LockableMultipleSelect,
  LockableSelect,
  LockableTagsInput,
  LockableTextArea,
} from '../UI/Lockable/lockable-fields'
import { PasswordInput } from '../UI/PasswordInput/PasswordInput'

type ServerCheck = 'validateEmailUniqueAndExists' | 'validateHomepageExists' | 'validateUniqueMobilePhone'

/** One field of an account form that is only a value. */
export type FieldRow = {
  name: UserField
  label: TextKey
  as: ElementType
  props?: object
  rules: FieldRules
  /** What only the back end can tell. */
  check?: (ServerCheck | 'validateUniqueUsername') & keyof UserDataValidatorStore
  /** Short values share a line. */
  size?: 'half' | 'short'
}

const KEYWORDS_LIMIT = 1024

const COUNTRY_OPTIONS = COUNTRIES.map(place => ({
  value: place.code,
  label: getPlaceLabel(place),
  flagCode: place.code,
}))
const LANGUAGE_OPTIONS = SPOKEN_LANGUAGE_OPTIONS.map(({ label, value, isPreferred }) => ({ label, value, isPreferred }))
const SEX_OPTIONS: { value: Gender; label: TextKey }[] = [
  { value: Gender.Male, label: 'forms.options.male' },
  { value: Gender.Female, label: 'forms.options.female' },
  { value: Gender.Other, label: 'forms.options.other' },
]

type More = Pick<FieldRow, 'check' | 'size' | 'props'>
const row = (as: ElementType) => (name: UserField, label: TextKey, rules: FieldRules, more?: More) => ({
  as,
  name,
  label,
  rules,
  ...more,
})
const text = row(LockableInput)
const phone = row(AccountPhoneInput)
const area = row(LockableTextArea)
const select = row(LockableSelect)

const email = (name: UserField, label: TextKey) =>
  text(name, label, FORM_RULES.requiredEmail, {
    check: 'validateEmailUniqueAndExists',
    props: { type: 'email' },
  })
const username = (name: UserField, label: TextKey) =>
  text(name, label, FORM_RULES.username, { check: 'validateUniqueUsername' })

export const dependentSelect = row(DependentSelect)

export const COUNTRY_ROW = dependentSelect('country', 'forms.labels.country_label', FORM_RULES.country, {
  props: { options: COUNTRY_OPTIONS, isSearchable: true },
})
export const REGION_ROW = select('region', 'forms.labels.region', FORM_RULES.region, { props: { isSearchable: true } })

/** The values of a person, each by its name. */
export const PERSON_ROWS: readonly FieldRow[] = [
  text('firstName', 'forms.labels.first_name_label', FORM_RULES.firstName, {
    size: 'half',
  }),
  text('lastName', 'forms.labels.last_name_label', FORM_RULES.lastName, {
    size: 'half',
  }),
  username('userName', 'forms.labels.username'),
  text('salutation', 'forms.labels.salutation', FORM_RULES.salutation, { size: 'half' }),
  text('title', 'forms.labels.title', FORM_RULES.title, { size: 'short' }),
  select('sex', 'forms.labels.sex', FORM_RULES.sex, { size: 'half', props: { options: SEX_OPTIONS } }),
  email('privateEmail', 'forms.labels.private_email'),
  phone('mobilePhone', 'forms.labels.mobile_phone', FORM_RULES.mobile_phone, { check: 'validateUniqueMobilePhone' }),
]

const phones = [
  phone('mobilePhone', 'forms.labels.mobile_phone', FORM_RULES.phone),
  phone('phone', 'forms.labels.phone', FORM_RULES.phone),
]
const keywords = row(LockableTagsInput)('keywords', 'forms.labels.key_words', FORM_RULES.keywords, {
  props: { limit: KEYWORDS_LIMIT },
})

/** Of a person at work: the same, and more. */
export const BUSINESS_ROWS: readonly FieldRow[] = [
  ...PERSON_ROWS,
  text('position', 'forms.labels.position', FORM_RULES.position),
  email('privateEmail', 'forms.labels.business_email'),
  phones[1],
  keywords,
]

export const COMPANY_ROWS: readonly FieldRow[] = [
  text('corporateName', 'forms.labels.company_name', FORM_RULES.corporateName, {}),
  text('additionalCorporateInfo', 'forms.labels.additional_company_info', FORM_RULES.additionalCorporateInfo),
  username('corporateUserName', 'forms.labels.company_user_name'),
  email('corporateEmail', 'forms.labels.company_email'),
  text('publicEmail', 'forms.labels.public_email', FORM_RULES.optionalEmail, { props: { type: 'email' } }),
  ...phones,
  text('commercialRegisterCourt', 'forms.labels.commercial_register_court', FORM_RULES.commercialRegisterCourt),
  text('companyRegistrationNumber', 'forms.labels.registration_number', FORM_RULES.companyRegistrationNumber),
  keywords,
  area('imprintInfo', 'forms.labels.imprint', FORM_RULES.imprintInfo),
]

export const DEPARTMENT_ROWS: readonly FieldRow[] = [
  ...COMPANY_ROWS,
  text('corporateName', 'forms.labels.department_name', FORM_RULES.corporateName),
  text('additionalCorporateInfo', 'forms.labels.additional_department_info', FORM_RULES.additionalCorporateInfo),
  username('corporateUserName', 'forms.labels.department_user_name'),
  email('corporateEmail', 'forms.labels.department_email'),
]

/** Of every account. */
export const COMMON_ROWS: readonly FieldRow[] = [
  row(PasswordInput)('password', 'forms.labels.password', FORM_RULES.password, { props: { withMeter: true } }),
  text('streetNumber', 'forms.labels.street_number', FORM_RULES.streetRequired, {}),
  text('additionalAddress', 'forms.labels.additional_address', FORM_RULES.additionalAddress),
  text('postalCode', 'forms.labels.postal_code', FORM_RULES.postalCode, {
    size: 'short',
  }),
  text('city', 'forms.labels.city_label', FORM_RULES.cityRequired, {
    size: 'half',
  }),
  row(LockableMultipleSelect)('spokenLanguages', 'forms.labels.spoken_languages', FORM_RULES.spokenLanguages, {
    props: { options: LANGUAGE_OPTIONS, isSearchable: true },
  }),
  text('homePage', 'forms.labels.homepage', FORM_RULES.homepage, {
    check: 'validateHomepageExists',
    props: { type: 'url' },
  }),
  area('characteristics', 'forms.labels.characteristics', FORM_RULES.characteristics),
]
