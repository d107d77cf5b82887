import { ACCOUNT_FIELD_NAMES, type AccountField } from 'src/core/accounts/account-fields'
import type { UploadedFile } from 'src/core/media/uploaded-file'
import type { ShortContact } from 'src/storage/records'
import { ProfilePrivacy } from './account-options'

/** What is no text, and the answers that are sent beside the fields. */
type OtherValues = {
  privacy: ProfilePrivacy | ''
  admins: readonly ShortContact[]
  certificationDocuments: UploadedFile[]
  company: readonly ShortContact[]
  department: readonly ShortContact[]
  spokenLanguages: string[]
  keywords: string[]
  /** Others have to ask before they write or call. */
  cwc: boolean
  termsAccepted: boolean
  organizationConfirmation: boolean
}
type Texts = Record<Exclude<AccountField, keyof OtherValues>, string>

/** What an account form holds, whatever the account's type. */
export type UserFormValues = Texts & OtherValues

export type UserField = keyof UserFormValues

export const getDefaultFormValues = (): UserFormValues => ({
  ...(Object.fromEntries(ACCOUNT_FIELD_NAMES.map(name => [name, ''])) as Texts),
  privacy: ProfilePrivacy.Public,
  admins: [],
  certificationDocuments: [],
  company: [],
  department: [],
  spokenLanguages: [],
  keywords: [],
  cwc: false,
  termsAccepted: false,
  organizationConfirmation: false,
})
