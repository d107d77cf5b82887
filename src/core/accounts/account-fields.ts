/*
 * Describes the fields of an account in one table, from which the types, the list of names and the
 * sets shared with a company are derived. Small helpers build its rows: one group says which
 * account types have a field and under which label, the other fixes the profile section and the
 * sharing switch. The derived parts run while the module loads, so helpers, table, names and
 * shared sets have to stand in this order. A new field needs just a row here to appear in all of
 * them.
 */
import { AccountType } from './account-types'
import type { TextKey } from '../language/i18n'

/** What an account can take over from its company, together. The values are the server's names. */
export enum UseCompanyInfoSlug {
  /**
   * Covers the rows made with `address`, from `streetNumber` to `region`.
   */
  Address = 'used_company_address',
  /**
   * Covers the rows made with `additional`, except `imprintInfo`, which departments do not have.
   */
  AdditionalInfo = 'used_company_additional_information',
  /**
   * Covers the three rows made with `sector`, although the profile shows them among the contact
   * fields.
   */
  EconomySectors = 'used_company_economy_sectors',
}

/**
 * Short names for the computed keys below. A type that no helper mentions, such as `Guest` or
 * `Group`, has no field in the table.
 */
const { Private, BusinessUser, Company, Department } = AccountType

/** The types of account that have a field, each with its label; null for a picture. */
type Labels = Readonly<Partial<Record<AccountType, TextKey | null>>>

/**
 * Leaves departments out, which also keeps such a field from being taken over from the company.
 */
const companies = (label: TextKey): Labels => ({ [Company]: label })
const employees = (label: TextKey): Labels => ({ [BusinessUser]: label })
/**
 * Those who belong to a company: employees and departments.
 */
const members = (label: TextKey): Labels => ({ [BusinessUser]: label, [Department]: label })
/**
 * With one argument both types share the label. `privateEmail` passes two, so a private user and
 * an employee read different words for the same field.
 */
const people = (label: TextKey | null, atWork = label): Labels => ({ [Private]: label, [BusinessUser]: atWork })
/**
 * The second label is for departments and defaults to the first, as in `people`. The key is
 * present even if the label is null, and `listShared` relies on the key.
 */
const organizations = (label: TextKey | null, ofDepartment = label): Labels => ({
  [Company]: label,
  [Department]: ofDepartment,
})
/**
 * Everybody except private users. The spread objects have no key in common, so neither overrides
 * the other.
 */
const workplaces = (label: TextKey): Labels => ({ ...employees(label), ...organizations(label) })
const everybody = (label: TextKey | null): Labels => ({ ...people(label), ...organizations(label) })

/** Where a profile shows a field. */
export type ProfileSection = 'general' | 'contact' | 'address' | 'additional_info'

/**
 * Works in two calls: the first fixes section and switch for a group of rows, the second adds what
 * differs from row to row. The type parameters keep the texts as literal types; with plain
 * `string` parameters, `ServerName` and `ContactMember` would widen to `string` and misspelt names
 * would compile.
 */
const shownIn =
  (section: ProfileSection | null, shared?: UseCompanyInfoSlug) =>
  <Server extends string, Member extends string | null, Rule extends string>(
    server: Server,
    member: Member,
    rule: Rule,
    labels: Labels,
  ) => ({ section, shared, server, member, rule, labels })

/**
 * A null section means the profile shows the field in none of its sections. The row still counts
 * as a field and may have a member of the contact, as `company` does.
 */
const hidden = shownIn(null)
const general = shownIn('general')
const contact = shownIn('contact')
/**
 * Same section as `contact`, but with a switch, so the sectors can be taken over separately from
 * the other contact fields.
 */
const sector = shownIn('contact', UseCompanyInfoSlug.EconomySectors)
const address = shownIn('address', UseCompanyInfoSlug.Address)
const additional = shownIn('additional_info', UseCompanyInfoSlug.AdditionalInfo)

/**
 * Each field of an account under the form's name, in the order of form and profile: the server's name, the member of a
 * contact, the form's rule, and the labels. All else that knows fields is made of this.
 */
export const ACCOUNT_FIELDS = {
  avatar: hidden('avatar', 'avatar', 'avatar', everybody(null)),
  company: hidden('company_id', 'parentCompanyId', 'company', members('forms.labels.company')),
  department: hidden('department_id', 'parentDepartmentId', 'department', employees('forms.options.department')),
  admins: hidden('admins', null, 'admins', companies('headers.sections.admins')),

  firstName: general('first_name', 'firstName', 'firstName', people('forms.labels.first_name_label')),
  lastName: general('name', 'name', 'lastName', people('forms.labels.last_name_label')),
  corporateName: general(
    'name',
    'name',
    'corporateName',
    organizations('forms.labels.company_name', 'forms.labels.department_name'),
  ),
  additionalCorporateInfo: general(
    'additional_info',
    'additionalInfo',
    'additionalCorporateInfo',
    organizations('forms.labels.additional_company_info', 'forms.labels.additional_department_info'),
  ),
  userName: hidden('username', null, 'username', people('forms.labels.username')),
  corporateUserName: hidden(
    'username',
    null,
    'username',
    organizations('forms.labels.company_user_name', 'forms.labels.department_user_name'),
  ),
  password: hidden('password', null, 'password', everybody('forms.labels.password')),

  salutation: contact('salutation', 'salutation', 'salutation', people('forms.labels.salutation')),
  title: contact('title', 'title', 'title', people('forms.labels.title')),
  position: contact('position', 'position', 'position', employees('forms.labels.position')),
  dateOfBirth: contact('date_of_birth', 'dob', 'birthDate', people('forms.labels.date_of_birth')),
  sex: contact('gender', 'gender', 'sex', people('forms.labels.sex')),
  privateEmail: contact(
    'email',
    'email',
    'requiredEmail',
    people('forms.labels.private_email', 'forms.labels.business_email'),
  ),
  corporateEmail: hidden(
    'email',
    'email',
    'requiredEmail',
    organizations('forms.labels.company_email', 'forms.labels.department_email'),
  ),
  publicEmail: contact('public_email', 'publicEmail', 'optionalEmail', organizations('forms.labels.public_email')),
  mobilePhone: contact('mobile_phone', 'mobilePhone', 'mobile_phone', everybody('forms.labels.mobile_phone')),
  phone: contact('phone', 'phone', 'phone', workplaces('forms.labels.phone')),
  economySector1: sector(
    'economy_sector_1',
    'economySector1',
    'economicSector',
    organizations('forms.labels.economy_sector_1'),
  ),
  economySector2: sector(
    'economy_sector_2',
    'economySector2',
    'economicSector',
    organizations('forms.labels.economy_sector_2'),
  ),
  economySector3: sector(
    'economy_sector_3',
    'economySector3',
    'economicSector',
    organizations('forms.labels.economy_sector_3'),
  ),
  commercialRegisterCourt: hidden(
    'court',
    'court',
    'commercialRegisterCourt',
    companies('forms.labels.commercial_register_court'),
  ),
  companyRegistrationNumber: hidden(
    'registration_number',
    'registrationNumber',
    'companyRegistrationNumber',
    companies('forms.labels.registration_number'),
  ),
  certificationDocuments: hidden('attachments', null, 'certificates', workplaces('headers.certification_documents')),

  streetNumber: address('street', 'street', 'streetRequired', everybody('forms.labels.street_number')),
  additionalAddress: address(
    'additional_address',
    'additionalAddress',
    'additionalAddress',
    everybody('forms.labels.additional_address'),
  ),
  postalCode: address('postal_code', 'postalCode', 'postalCode', everybody('forms.labels.postal_code')),
  city: address('city', 'city', 'cityRequired', everybody('forms.labels.city_label')),
  country: address('country', 'country', 'country', everybody('forms.labels.country_label')),
  region: address('region', 'region', 'region', everybody('forms.labels.region')),

  spokenLanguages: additional(
    'spoken_languages',
    'spokenLanguages',
    'spokenLanguages',
    everybody('forms.labels.spoken_languages'),
  ),
  homePage: additional('homepage', 'homepage', 'homepage', everybody('forms.labels.homepage')),
  characteristics: additional(
    'characteristics',
    'characteristics',
    'characteristics',
    everybody('forms.labels.characteristics'),
  ),
  keywords: additional('keywords', 'keywords', 'keywords', workplaces('forms.labels.key_words')),
  privacy: hidden('privacy', null, 'accountPrivacy', everybody('forms.labels.privacy')),
  imprintInfo: additional('imprint', 'imprint', 'imprintInfo', companies('forms.labels.imprint')),
}

/**
 * The form's names, which are unique as keys of the table; the names in the other columns are not.
 */
export type AccountField = keyof typeof ACCOUNT_FIELDS
/**
 * The union of all values in one column, taken from the literal types of the rows.
 */
type Column<Name extends 'server' | 'member'> = (typeof ACCOUNT_FIELDS)[AccountField][Name]
/**
 * Duplicates merge here: `lastName` and `corporateName` are both `name`, `privateEmail` and
 * `corporateEmail` both `email`. Going back from a server name to a field therefore needs the type
 * of the account too.
 */
export type ServerName = Column<'server'>
/**
 * Drops the null of fields that a contact does not carry, such as `password`.
 */
export type ContactMember = NonNullable<Column<'member'>>

/**
 * `Object.keys` keeps the order of writing for keys like these, so moving a row moves the field.
 * The cast is needed because it returns plain strings.
 */
export const ACCOUNT_FIELD_NAMES = Object.keys(ACCOUNT_FIELDS) as AccountField[]

/**
 * Runs during loading, so `ACCOUNT_FIELD_NAMES` has to be initialised above its first call.
 */
const listShared = (slug: UseCompanyInfoSlug) =>
  ACCOUNT_FIELD_NAMES.filter(name => {
    // `shared` is undefined for rows without a switch and then equals no slug.
    const { shared, labels } = ACCOUNT_FIELDS[name]
    // Departments are the measure of what can be taken over. For additional information this gives
    // `spokenLanguages`, `homePage`, `characteristics` and `keywords`; `imprintInfo` has the
    // switch but no department label and drops out.
    return shared === slug && Department in labels
  })

/** What an account takes over from its company with each switch. */
export const COMPANY_FIELDS: Readonly<Record<UseCompanyInfoSlug, readonly AccountField[]>> = {
  [UseCompanyInfoSlug.Address]: listShared(UseCompanyInfoSlug.Address),
  [UseCompanyInfoSlug.AdditionalInfo]: listShared(UseCompanyInfoSlug.AdditionalInfo),
  [UseCompanyInfoSlug.EconomySectors]: listShared(UseCompanyInfoSlug.EconomySectors),
}
