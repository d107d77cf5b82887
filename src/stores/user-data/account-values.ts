import { UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { type UploadedFile, UploadMimeType } from 'src/core/media/uploaded-file'
import type { RemoteDocument, RemoteUser } from 'src/core/records/remote-records'
import { Adapters } from 'src/storage/adapters'
import type { ShortContact } from 'src/storage/records'
import type { ProfilePrivacy } from './account-options'
import { USER_FIELD_NAME_MAPS } from './field-names'
import { getDefaultFormValues, type UserField, type UserFormValues } from './form-values'
import type { AccountState } from './merge-changes'

type Attribute = { value?: unknown; private?: boolean } | undefined

const getAttributes = ({ attributes }: RemoteUser) => attributes as Record<string, Attribute>

/** An industry is a record of its own. */
export function readText(attribute: Attribute): string {
  const { value } = attribute ?? {}
  if (typeof value === 'string') return value
  const id = (value as { id?: unknown } | null | undefined)?.id
  return typeof id === 'number' || typeof id === 'string' ? String(id) : ''
}

const readList = (attribute: Attribute) =>
  readText(attribute)
    .split(',')
    .map(item => item.trim())
    .filter(Boolean)

export const readLanguages = (attribute: Attribute) => readList(attribute).map(code => code.toUpperCase())
export const readKeywords = readList

/** A document that the server has. Its content comes later, or not at all: it stays all the same. */
const describeDocument = ({ id, original_filename }: RemoteDocument): UploadedFile => ({
  id: String(id),
  name: original_filename,
  size: 0,
  type: UploadMimeType.ApplicationPdf, // whatever it is, it was checked when it was added
  base64: '',
  previewImages: [],
})

type Parents = { company?: ShortContact | null; department?: ShortContact | null }

/** Enough for what is sent. */
const nameParent = (accountType: AccountType, id?: string | null) => (id ? { id, updatedAt: 0, accountType } : null)

/** An account's record as its form holds it. */
function readFormValues(record: RemoteUser, parents: Parents): UserFormValues {
  const attributes = getAttributes(record)
  const names = USER_FIELD_NAME_MAPS[record.type] ?? {}
  const empty = getDefaultFormValues()
  const texts = Object.entries(empty)
    .filter(([field, value]) => value === '' && field !== 'password')
    .map(([field]) => [field, readText(attributes[names[field] ?? field])])
  const { admins, attachments, communication_with_consent, company_id, department_id } = record.attributes
  const {
    company = nameParent(AccountType.Company, company_id?.value),
    department = nameParent(AccountType.Department, department_id?.value),
  } = parents
  return {
    ...empty,
    ...Object.fromEntries(texts),
    privacy: readText(attributes.privacy) as ProfilePrivacy | '',
    admins: (admins?.value ?? []).map(({ data }) => Adapters.Rest.getContact(data)),
    certificationDocuments: (attachments?.value ?? []).map(describeDocument),
    company: company ? [company] : [],
    department: department ? [department] : [],
    spokenLanguages: readLanguages(attributes.spoken_languages),
    keywords: readKeywords(attributes.keywords),
    cwc: communication_with_consent?.value === true,
  }
}

/** What the account shows to nobody. Whom it belongs to is known to everybody. */
export function readPrivateFields(record: RemoteUser): UserField[] {
  const fields = new Map(Object.entries(USER_FIELD_NAME_MAPS[record.type] ?? {}).map(([field, name]) => [name, field]))
  return Object.entries(getAttributes(record))
    .filter(([name, attribute]) => attribute?.private === true && name !== 'company_id' && name !== 'department_id')
    .map(([name]) => (fields.get(name) ?? name) as UserField)
}

/** What the account takes over from its company. Whoever has lost theirs may still have the switches on. */
export const readCompanySlugs = (record: RemoteUser) => {
  const slugs = record.attributes.company_id?.value ? Object.values(UseCompanyInfoSlug) : []
  return new Set(slugs.filter(slug => getAttributes(record)[slug]?.value === true))
}

/** The server's ids of the chosen industries. */
function readConnectionIds({ attributes }: RemoteUser): Partial<Record<UserField, string>> {
  const { economy_sector_1, economy_sector_2, economy_sector_3 } = attributes
  const entries = [economy_sector_1, economy_sector_2, economy_sector_3].map((sector, index) => [
    `economySector${index + 1}`,
    sector?.value?.connection_id,
  ])
  return Object.fromEntries(entries.filter(([, id]) => id)) as Partial<Record<UserField, string>>
}

/** What the server holds, as the form starts with it. */
export const readState = (record: RemoteUser, parents: Parents = {}): AccountState => ({
  formValues: readFormValues(record, parents),
  privateFields: readPrivateFields(record),
  connectionIds: readConnectionIds(record),
  useCompanyInfoFields: new Set(),
  useCompanyInfoSlugs: readCompanySlugs(record),
})
