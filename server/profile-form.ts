/*
 * Carries a submitted profile form over into an account's details and files. The details are
 * changed in place, one group after another: texts, privacy, company flags, avatar, admins, and
 * documents last. Limits on documents are checked after everything else has been applied, and
 * nothing here takes earlier changes back, so a caller that wants all or nothing has to see to it.
 */
import { UseCompanyInfoSlug } from 'src/core/accounts/account-fields'
import { AccountType } from 'src/core/accounts/account-types'
import { isRecord } from 'src/core/validation/is-record'
import type { Account, Details } from './accounts'
import { PROFILE_FIELDS } from './accounts'
import type { Files } from './files'
import { Refusal, refuseFields } from './refusal'
import { readShippedSettings } from './versions'

/** Everybody who finds the account loads it. The app's own pictures have a fraction of that. */
const MAX_AVATAR_LENGTH = 1024 * 1024
/**
 * 10,485,760 bytes for all documents of an account together, not for each.
 */
const MAX_CERTIFICATES_SIZE = 10 * 1024 * 1024
const TOO_MANY = 'flash.messages.too_many_certificates'
const TOO_LARGE = 'forms.errors.attachments_size'

type Entry = { value?: unknown; private?: unknown }
type Document = { id?: string | number; base64?: string; name?: string; _destroy?: boolean }
type Admin = { value?: string; connection_id?: string; _destroy?: boolean }
export type ProfileForm = Record<string, unknown>

const getEntry = (form: ProfileForm, name: string): Entry | undefined => {
  const entry = form[name]
  return isRecord(entry) ? entry : undefined
}

/**
 * A number is taken as its digits, 12 as '12'. A missing entry or any other kind of value gives an
 * empty text, so callers needn't check.
 */
export const getRawText = (form: ProfileForm, name: string): string => {
  const value = getEntry(form, name)?.value
  return typeof value === 'string' || typeof value === 'number' ? String(value) : ''
}

export const getText = (form: ProfileForm, name: string) => getRawText(form, name).trim()

/** Sectors come back as the record that was read, or as the chosen id. */
const getFieldText = (form: ProfileForm, name: string) => {
  // A record is reduced to its id and sent through the same reading as plain text: { id: 7 } gives
  // '7', and one without an id gives an empty text.
  const value = getEntry(form, name)?.value
  return isRecord(value) ? getText({ sector: { value: value.id } }, 'sector') : getText(form, name)
}

/**
 * 'Deutsch, ,English' as spoken languages becomes 'deutsch,english'; keywords keep their case. The
 * functions run only once the module has loaded, so they may use a helper that is defined below.
 */
const NORMALIZED: Record<string, (value: string) => string> = {
  keywords: value => splitList(value).join(','),
  spoken_languages: value => splitList(value).join(',').toLowerCase(),
}
const splitList = (value: string) =>
  value
    .split(',')
    .map(item => item.trim())
    .filter(Boolean)

/** Takes over what the form holds. A field that it doesn't name stays as it was. */
export function applyProfileForm({ id, type, details }: Account, form: ProfileForm, files: Files) {
  // An entry with blank text deletes the field, so no empty texts are kept. This differs from a
  // field without an entry, which is skipped.
  for (const name of PROFILE_FIELDS) {
    if (!getEntry(form, name)) continue
    const text = getFieldText(form, name)
    const value = NORMALIZED[name]?.(text) ?? text
    if (value) details.fields[name] = value
    else delete details.fields[name]
  }

  // Only names whose entry says something about privacy are decided anew. With 'email' and
  // 'attachments' private before, a form that sends private: false for the email alone leaves
  // 'attachments'.
  const named = [...PROFILE_FIELDS, 'email', 'attachments'].filter(name => getEntry(form, name)?.private !== undefined)
  // Both true and 'true' count as private.
  const isPrivate = (name: string) => String(getEntry(form, name)!.private) === 'true'
  details.privateFields = [...details.privateFields.filter(name => !named.includes(name)), ...named.filter(isPrivate)]

  // Same pattern as with privacy: flags in the form are replaced, the others kept. Here only the
  // boolean true sets a flag, not the text 'true'.
  const flags = Object.values(UseCompanyInfoSlug).filter(flag => getEntry(form, flag))
  details.usedCompanyData = [
    ...details.usedCompanyData.filter(flag => !flags.includes(flag)),
    ...flags.filter(flag => getEntry(form, flag)!.value === true),
  ]

  applyAvatar(id, details, getEntry(form, 'avatar'), files)
  if (type === AccountType.Company) applyAdmins(id, details, form.admins)
  const documents = getEntry(form, 'attachments')?.value
  if (Array.isArray(documents)) applyDocuments(id, documents, files)
}

function applyAvatar(id: string, details: Details, entry: Entry | undefined, files: Files) {
  // An address is the picture that is already here.
  if (!entry || (typeof entry.value === 'string' && /^https?:/.test(entry.value))) return
  // The length is that of the data address, not of the picture. Base64 takes four characters for
  // three bytes, so about 786,000 bytes fit.
  const isPicture = typeof entry.value === 'string' && entry.value !== '' && entry.value.length <= MAX_AVATAR_LENGTH
  const added = isPicture ? files.add(id, 'avatar', entry.value as string) : null
  // Reached by a value that is too long, is no text or has no known picture type. An empty value
  // isn't refused: it adds nothing, and the old picture is removed below.
  if (entry.value && !added) refuseFields({ avatar: 'forms.errors.upload_file_error' })
  if (details.avatar) files.remove(id, details.avatar)
  details.avatar = added?.id
}

function applyAdmins(id: string, details: Details, admins: unknown) {
  if (!Array.isArray(admins)) return
  const changes = (admins as Admin[]).filter(({ value }) => value && value !== id)
  const removed = changes.filter(({ _destroy }) => _destroy).map(({ value }) => value)
  const kept = changes.filter(({ _destroy }) => !_destroy).map(({ value }) => value!)
  // Removal comes last and wins over an addition of the same id. From [a, b], with b marked for
  // removal and c sent twice, comes [a, c]. The account's own id was left out above.
  details.admins = [...new Set([...details.admins, ...kept])].filter(admin => !removed.includes(admin))
}

function applyDocuments(accountId: string, documents: Document[], files: Files) {
  // Documents that are already stored may come back with the form; their ids keep them from being
  // stored a second time.
  const known = new Set(files.listDocuments(accountId).map(file => file.id))
  for (const { id, base64, name, _destroy } of documents) {
    // Removal is bound to the account, so the id of somebody else's document deletes nothing.
    if (_destroy) files.remove(accountId, String(id))
    else if (base64 && !known.has(String(id)) && !files.add(accountId, 'document', base64, name))
      refuseFields({ attachments: 'forms.errors.upload_file_error' })
  }
  // Measured after the loop, so that removals make room for additions in the same form: with a
  // maximum of five, one out and one in is still five. Reaching a limit exactly is allowed.
  const { count, size } = files.measureDocuments(accountId)
  const max = readShippedSettings('general_settings.json')?.data.attributes.general_settings.max_certification_documents
  if (count > max) throw new Refusal(422, [{ message: TOO_MANY, max_certificates_number: max }])
  if (size > MAX_CERTIFICATES_SIZE) throw new Refusal(422, [{ message: TOO_LARGE, count: '10 MB' }])
}
