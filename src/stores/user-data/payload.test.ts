/*
 * Checks the request body that is made from a form, for several types of account. One set of
 * values with awkward entries serves all tests; `create` turns it into a payload and filters it by
 * type, the same two steps the store takes before sending. The tests then look at names, values
 * and marks of the entries.
 */
import { UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { UploadMimeType } from 'src/core/media/uploaded-file'
import type { ShortContact } from 'src/storage/records'
import { expect, it } from 'vitest'
import { filterFields } from './field-names'
import { getDefaultFormValues, type UserFormValues } from './form-values'
import { createPayload, type PayloadSource } from './payload'

/**
 * A contact with the least it needs; the payload takes its id alone.
 */
const contact = (id: string): ShortContact => ({ id, updatedAt: 0, accountType: AccountType.Company })

/**
 * Holds a person's and a company's values at once, so that a test shows which of them a type is
 * sent with. The blanks around the password and the '-1' among country and languages are there on
 * purpose.
 */
const values: UserFormValues = {
  ...getDefaultFormValues(),
  firstName: 'Ruth',
  lastName: 'Albers',
  corporateName: 'Bay Hospital',
  userName: 'ruth.albers',
  corporateUserName: 'bay.hospital',
  password: ' blanks count ',
  country: '-1',
  city: 'private field',
  economySector1: '3',
  spokenLanguages: ['DE', '-1', 'EN'],
  keywords: ['ct', 'mrt'],
  admins: [contact('1'), contact('2')],
  company: [contact('7')],
  certificationDocuments: [
    { id: 'x', name: 'a.pdf', size: 3, type: UploadMimeType.ApplicationPdf, base64: 'data:', previewImages: [] },
  ],
}

/**
 * `more` overrides parts of the source, such as the company's fields. By default two fields are
 * private, no field is the company's, and the address is the one switch that is on.
 */
const create = (accountType: AccountType, more: Partial<PayloadSource> = {}) =>
  filterFields(
    accountType,
    createPayload({
      accountType,
      values,
      privateFields: ['userName', 'spokenLanguages'],
      companyFields: new Set(),
      hiddenCompanyFields: new Set(),
      companySlugs: new Set([UseCompanyInfoSlug.Address]),
      connectionIds: { economySector1: '55' },
      given: { locale: 'de', termId: '4', privacyPolicyId: '5', formConfigurationId: '0', inviterId: '9' },
      ...more,
    }),
  )

it('a private person is sent with their own fields only', () => {
  // Administrators, company and documents are filled in above, yet none of them may turn up for
  // this type.
  const payload = create(AccountType.Private)
  // The names are compared as a sorted list, so a surplus entry fails the test as well as a
  // lacking one. An avatar without a value still counts, since its key exists.
  expect(Object.keys(payload).sort()).toEqual(
    [
      'additional_address avatar characteristics city country date_of_birth email first_name form_configuration_id',
      'gender homepage inviter_id locale mobile_phone name password postal_code privacy privacy_policy_id region',
      'salutation spoken_languages street term_id title username',
    ]
      .join(' ')
      .split(' '),
  )
  // The placeholder is taken out of the languages, and the rest is joined in lower case: DE, -1,
  // EN becomes 'de,en'. As a country it becomes an empty text. The configuration id '0' is sent,
  // because a text with a character in it is truthy.
  expect(payload).toMatchObject({
    first_name: { value: 'Ruth', private: 'false' },
    username: { value: 'ruth.albers', private: 'true' },
    password: { value: ' blanks count ' },
    country: { value: '' },
    spoken_languages: { value: 'de,en', private: 'true', use_company_info: '' },
    form_configuration_id: { value: '0' },
    inviter_id: { value: '9' },
  })
})

it('a company is sent whole, with its administrators and documents', () => {
  // `name` and `username` carry the corporate values here, where a private person's entries came
  // from `lastName` and `userName`. Keywords are joined with a comma and a blank, languages
  // without the blank.
  expect(create(AccountType.Company)).toMatchObject({
    admins: [{ value: '1' }, { value: '2' }],
    attachments: { value: [{ base64: 'data:', name: 'a.pdf', size: 3 }], private: 'false' },
    name: { value: 'Bay Hospital' },
    username: { value: 'bay.hospital', private: 'false' },
    economy_sector_1: { value: '3', connection_id: '55' },
    keywords: { value: 'ct, mrt' },
  })
})

// Just the address is switched on, so its flag is true and the others false. The flags are
// booleans, unlike the texts 'true' and 'false' of the other marks. A private person and a company
// get none.
it.each([
  [AccountType.Private, {}],
  [AccountType.BusinessUser, { used_company_address: true, used_company_additional_information: false }],
  [AccountType.Company, {}],
  [
    AccountType.Department,
    {
      used_company_address: true,
      used_company_additional_information: false,
      used_company_economy_sectors: false,
    },
  ],
])('%s says which data are the company’s: %j', (type, flags) => {
  // Picks the flags by the start of their names, so an unexpected one would show up too.
  const found = Object.entries(create(type)).filter(([name]) => name.startsWith('used_company'))
  expect(Object.fromEntries(found)).toEqual(
    Object.fromEntries(Object.entries(flags).map(([name, value]) => [name, { value }])),
  )
})

it('what the company keeps private is sent empty', () => {
  // Three fields are the company's, and it hides two of them. The city has a value in the form and
  // must still go out empty; the postal code is checked for its mark only.
  const payload = create(AccountType.BusinessUser, {
    companyFields: new Set(['city', 'postalCode', 'keywords']),
    hiddenCompanyFields: new Set(['city', 'keywords']),
  })
  expect(payload).toMatchObject({
    city: { value: '', use_company_info: 'true' },
    keywords: { value: '', use_company_info: 'true' },
    postal_code: { use_company_info: 'true' },
  })
})
