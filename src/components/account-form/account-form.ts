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

/** Only for what stands inside an account form. */
export const useAccountForm = (): AccountForm => useContext(AccountFormContext)!
