/*
 * Describes the fields of the filter dialog as data: which component draws each one and which
 * extra props it needs. FiltersModal picks the entries that the active scope supports and calls
 * getProps with the draft values while it renders, so options can depend on other fields.
 */
import type { ComponentType } from 'react'
import type { TextKey } from 'src/core/language/i18n'
import { listCountryOptions } from 'src/core/places/country-names'
import { REGION_OPTIONS } from 'src/core/places/regions'
import { SPOKEN_LANGUAGE_OPTIONS } from 'src/core/places/spoken-languages'
import type { UserFilters } from 'src/stores/search/filter-contacts'
import { Input } from '../../../UI/Input/Input'
import { MultipleSelect } from '../../../UI/Select/MultipleSelect'
import { HostedSelect } from '../../../UI/Select/Select'

export type FilterField = {
  /**
   * The key of the value among the user's filters, also compared with the scope's supported
   * filters and the stored favourites. It has to match in all three places.
   */
  name: string
  label: TextKey
  /**
   * The inputs and selects take different props, so the type is left open and a mismatch in
   * getProps is not caught by the compiler.
   */
  component: ComponentType<any>
  /** What the field needs besides its name, label and value. */
  getProps?: (values: UserFilters) => object
}

const SELECT = { isSearchable: true, isClearable: true }

/** In the order of the form. */
export const FILTER_FIELDS: readonly FilterField[] = [
  {
    name: 'country',
    label: 'forms.labels.country_label',
    component: HostedSelect,
    getProps: () => ({ ...SELECT, options: listCountryOptions() }),
  },
  {
    name: 'region',
    label: 'forms.labels.region',
    component: HostedSelect,
    // Without a country the field is disabled. A country that has no listed regions gets an empty
    // list, so the select does not receive undefined.
    getProps: ({ country }) => ({
      ...SELECT,
      options: REGION_OPTIONS[String(country ?? '')] ?? [],
      disabled: !country,
    }),
  },
  { name: 'city', label: 'forms.labels.city_label', component: Input },
  {
    name: 'spokenLanguages',
    label: 'forms.labels.spoken_languages',
    component: MultipleSelect,
    getProps: () => ({ isSearchable: true, options: SPOKEN_LANGUAGE_OPTIONS }),
  },
  { name: 'name', label: 'forms.labels.company_department_last_name', component: Input },
  { name: 'street', label: 'forms.labels.street', component: Input },
  { name: 'postalCode', label: 'forms.labels.postal_code', component: Input },
  { name: 'firstName', label: 'forms.labels.first_name_label', component: Input },
]
