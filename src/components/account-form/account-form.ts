import { createContext, useContext } from 'react'
import type { UseFormReturn } from 'react-hook-form'
import type { EditProfileStore } from 'src/stores/user-data/edit-profile-store'
import type { UserField, UserFormValues } from 'src/stores/user-data/form-values'
import type { UserDataStore } from 'src/stores/user-data/user-data-store'

/** What may be changed of somebody's account whose company one administers. */
export type AdminMode = {
  /** Those who look after a company are its own choice. */
  disableFieldState: boolean
  disableChangeEmail: boolean
}

/** What the fields of an account form share. */
export type AccountForm = {
  store: UserDataStore
  form: UseFormReturn<UserFormValues>
  switchPrivacy: (...fields: UserField[]) => void
  /** Of an account that exists. */
  editing?: { store: EditProfileStore; adminMode?: AdminMode }
}

export const AccountFormContext = createContext<AccountForm | null>(null)

/** Who sees a value, and how that is changed; without a handler it stays as it is. */
export function getLock({ store, switchPrivacy }: AccountForm, name: UserField) {
  if (store.useCompanyInfoFields.has(name)) return { locked: store.isHiddenByCompany(name) }
  const isEditable = store.accountTypeFields?.[name]?.editable
  return {
    locked: store.privateFields.includes(name),
    onLockButtonClick: isEditable ? () => switchPrivacy(name) : undefined,
  }
}

/** Only for what stands inside an account form. */
export const useAccountForm = (): AccountForm => useContext(AccountFormContext)!
