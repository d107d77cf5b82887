/*
 * Turns the values of an account form into the entries of a request. Most fields go one way:
 * renamed for the account's type, emptied where the company hides them, and marked as private or
 * as the company's. Pictures, people, documents and lists are written separately, and what the app
 * knows by itself is added at the end. The function changes nothing it is given and doesn't sort
 * out fields that don't suit the type; its callers do that with `filterFields`.
 */
import type { Fields } from 'src/api/bodies'
import { UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import type { UserField, UserFormValues } from './form-values'
import { USER_FIELD_NAME_MAPS } from './field-names'

/** Stands in a field for what the company keeps private. */
export const PRIVATE_FIELD_PLACEHOLDER = '-1'

/** What the app adds to the form. */
type Given = {
  locale: string
  /**
   * May be lacking; the entry is written all the same, with an undefined value.
   */
  termId?: string
  privacyPolicyId?: string
  formConfigurationId: string
  inviterId?: string | null
}

export type PayloadSource = {
  accountType: AccountType
  values: UserFormValues
  privateFields: readonly UserField[]
  /** Fields whose values are the company's, and those that it keeps to itself. */
  companyFields: ReadonlySet<UserField>
  /**
   * A field in here is sent empty, whatever the form holds for it.
   */
  hiddenCompanyFields: ReadonlySet<UserField>
  companySlugs: ReadonlySet<UseCompanyInfoSlug>
  /**
   * By form field; an id is sent within the entry of its field.
   */
  connectionIds: Readonly<Partial<Record<UserField, string>>>
  given: Given
}

/** These have entries of their own form. */
const SPECIAL = ['avatar', 'admins', 'certificationDocuments', 'company', 'department', 'spokenLanguages', 'keywords']

/**
 * Lists can hold the placeholder among real items, so it is taken out item by item: ['DE', '-1',
 * 'EN'] leaves DE and EN.
 */
const withoutPlaceholder = (list: readonly string[]) => list.filter(item => item !== PRIVATE_FIELD_PLACEHOLDER)

/** The form as the server takes it. */
export function createPayload(source: PayloadSource): Fields {
  const { accountType, values, privateFields, companyFields, hiddenCompanyFields, connectionIds, given } = source
  // The same form field can have another name for another type. A field without a name in the map
  // keeps its own.
  const names = USER_FIELD_NAME_MAPS[accountType] ?? {}
  const isPrivate = (field: UserField) => ({ private: String(privateFields.includes(field)) })

  // The placeholder is for display and must not be saved as a value, so it goes out as an empty
  // text. Switches pass through as booleans.
  const write = (field: UserField) =>
    values[field] === PRIVATE_FIELD_PLACEHOLDER || hiddenCompanyFields.has(field) ? '' : values[field]
  // Marks are added only where they apply: an entry without `use_company_info` holds the account's
  // own value. `private` is there either way, as 'true' or 'false'.
  const plain = (Object.keys(values) as UserField[])
    .filter(field => !SPECIAL.includes(field))
    .map(field => [
      names[field] ?? field,
      {
        value: write(field),
        ...isPrivate(field),
        ...(companyFields.has(field) && { use_company_info: 'true' }),
        ...(connectionIds[field] && { connection_id: connectionIds[field] }),
      },
    ])
  // Unlike the plain fields, a list has `use_company_info` in both cases, empty when the values
  // are the account's own.
  const writeList = (field: 'spokenLanguages' | 'keywords', text: string) => ({
    value: hiddenCompanyFields.has(field) ? '' : text,
    ...isPrivate(field),
    use_company_info: companyFields.has(field) ? 'true' : '',
  })
  // These two types can take over data from a company, so only they say for each switch whether it
  // is on.
  const isOfCompany = accountType === AccountType.BusinessUser || accountType === AccountType.Department
  // Both lists are read up to their first contact; an empty one gives undefined, and its entry is
  // left out below.
  const [company] = values.company
  const [department] = values.department

  // Administrators are sent even as an empty list, attachments only if there are some. An empty
  // avatar becomes undefined rather than an empty text. The ids of configuration and inviter are
  // left out when empty.
  return {
    admins: values.admins.map(({ id }) => ({ value: id })),
    ...(values.certificationDocuments.length > 0 && {
      attachments: {
        value: values.certificationDocuments.map(({ base64, name, size }) => ({ base64, name, size })),
        ...isPrivate('certificationDocuments'),
      },
    }),
    ...(company && { company_id: { value: company.id, private: 'false' } }),
    ...(department && { department_id: { value: department.id, private: 'false' } }),
    ...Object.fromEntries(plain),
    avatar: { value: values.avatar || undefined, private: 'false' },
    locale: { value: given.locale, private: 'false' },
    spoken_languages: writeList('spokenLanguages', withoutPlaceholder(values.spokenLanguages).join(',').toLowerCase()),
    keywords: writeList('keywords', withoutPlaceholder(values.keywords).join(', ')),
    ...(isOfCompany &&
      Object.fromEntries(
        Object.values(UseCompanyInfoSlug).map(slug => [slug, { value: source.companySlugs.has(slug) }]),
      )),
    term_id: { value: given.termId },
    privacy_policy_id: { value: given.privacyPolicyId },
    ...(given.formConfigurationId && { form_configuration_id: { value: given.formConfigurationId } }),
    ...(given.inviterId && { inviter_id: { value: given.inviterId } }),
  }
}
