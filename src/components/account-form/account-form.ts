import { createContext, useContext } from 'react'
import type { UseFormReturn } from 'react-hook-form'
import type { RegisterStore } from 'src/stores/auth/register-store'
import type { UserField, UserFormValues } from 'src/stores/user-data/form-values'

/** What the fields of an account form share. */
export type AccountForm = {
  store: RegisterStore
  form: UseFormReturn<UserFormValues>
  switchPrivacy: (...fields: UserField[]) => void
}

export const AccountFormContext = createContext<AccountForm | null>(null)

/** Who sees a value, and how that is changed; without a handler it stays as it is. */
export function getLock({ store, switchPrivacy }: AccountForm, name: UserField) {
  const isEditable = store.accountTypeFields?.[name]?.editable
  return {
    locked: store.privateFields.includes(name),
    onLockButtonClick: isEditable ? () => switchPrivacy(name) : undefined,
  }
}

/** Only for what stands inside an account form. */
export const useAccountForm = (): AccountForm => useContext(AccountFormContext)!
