/*
 * Turns the name of an account field into what a form needs to draw it: a component with its
 * props, a label and the rules of validation. The rule named in ACCOUNT_FIELDS is the key to both
 * INPUTS and FORM_RULES, so fields that share a rule are entered and checked alike. createRow
 * joins the two into one row; getRules and getLabel also serve fields that are drawn without a
 * row. The account type decides the label and, for mobile phones, which rule applies.
 */
import type { ElementType } from 'react'
import { ACCOUNT_FIELDS, type AccountField } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import type { TextKey } from 'src/core/language/i18n'
import { COUNTRIES, getPlaceLabel } from 'src/core/places/places'
import { SPOKEN_LANGUAGE_OPTIONS } from 'src/core/places/spoken-languages'
import { Gender } from 'src/core/records/record-enums'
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
} from '../UI/lockable-fields/lockable-fields'
import { PasswordInput } from '../UI/PasswordInput/PasswordInput'

/**
 * `check` intersects these names with the keys of UserDataValidatorStore. A method that is renamed
 * there drops out of the union, and its entry in INPUTS no longer compiles.
 */
type ServerCheck = 'validateEmailUniqueAndExists' | 'validateHomepageExists' | 'validateUniqueMobilePhone'

/** How a value is entered. */
type Input = {
  /**
   * Left out, the field becomes a LockableInput, which createRow sets before it spreads the entry.
   */
  as?: ElementType
  props?: object
  /** What only the back end can tell. */
  check?: (ServerCheck | 'validateUniqueUsername') & keyof UserDataValidatorStore
  /** Short values share a line. */
  size?: 'half' | 'short'
}

/** One field of an account form that is only a value. */
export type FieldRow = Input & { name: AccountField; label: TextKey; as: ElementType; rules: FieldRules }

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

/**
 * The union of the rules that fields really have: an entry in INPUTS for any other name is a type
 * error.
 */
type Rule = (typeof ACCOUNT_FIELDS)[AccountField]['rule']

/** By the rule of a field. What isn't named is typed into a line. */
const INPUTS: { readonly [rule in Rule]?: Input } = {
  firstName: { size: 'half' },
  lastName: { size: 'half' },
  username: { check: 'validateUniqueUsername' },
  password: { as: PasswordInput, props: { withMeter: true } },
  salutation: { size: 'half' },
  title: { size: 'short' },
  sex: { as: LockableSelect, size: 'half', props: { options: SEX_OPTIONS } },
  requiredEmail: { check: 'validateEmailUniqueAndExists', props: { type: 'email' } },
  optionalEmail: { props: { type: 'email' } },
  mobile_phone: { as: AccountPhoneInput, check: 'validateUniqueMobilePhone' },
  phone: { as: AccountPhoneInput },
  economicSector: { as: DependentSelect, props: { isSearchable: true, enableSelectTooltip: true } },
  postalCode: { size: 'short' },
  cityRequired: { size: 'half' },
  country: { as: DependentSelect, props: { options: COUNTRY_OPTIONS, isSearchable: true } },
  region: { as: LockableSelect, props: { isSearchable: true } },
  spokenLanguages: { as: LockableMultipleSelect, props: { options: LANGUAGE_OPTIONS, isSearchable: true } },
  homepage: { check: 'validateHomepageExists', props: { type: 'url' } },
  characteristics: { as: LockableTextArea },
  keywords: { as: LockableTagsInput, props: { limit: KEYWORDS_LIMIT } },
  imprintInfo: { as: LockableTextArea },
}

/** The rules of a field, or what makes them. */
export const getRules = <Name extends AccountField>(name: Name) =>
  FORM_RULES[ACCOUNT_FIELDS[name].rule] as (typeof FORM_RULES)[(typeof ACCOUNT_FIELDS)[Name]['rule']]

/** `type`: one that has the field. */
export const getLabel = (name: AccountField, type: AccountType | null): TextKey => ACCOUNT_FIELDS[name].labels[type!]!

/**
 * The type has to be one that has the field, or the label is undefined despite its type.
 */
export function createRow(name: AccountField, type: AccountType): FieldRow {
  const ownRule = ACCOUNT_FIELDS[name].rule
  // Several organizations may be called on the same mobile phone.
  const isPerson = type === AccountType.Private || type === AccountType.BusinessUser
  // For a company, a field with the rule `mobile_phone` gets `phone` instead: it is still an
  // AccountPhoneInput, but loses validateUniqueMobilePhone and is checked by FORM_RULES.phone. A
  // private account keeps `mobile_phone` and the check.
  const rule = ownRule === 'mobile_phone' && !isPerson ? 'phone' : ownRule
  // The order counts: an entry in INPUTS may replace the default component, but not the name,
  // label or rules that follow it.
  return {
    as: LockableInput,
    ...INPUTS[rule],
    name,
    label: getLabel(name, type),
    rules: FORM_RULES[rule] as FieldRules,
  }
}
