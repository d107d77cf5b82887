import { createContext, useContext } from 'react'

/** What the server's form configuration says about a field. */
type FieldAccess = {
  required: boolean
  /** The user may switch the field's privacy. */
  editable: boolean
}

/** What fields read of the store. */
type UserDataStore = {
  readonly accountTypeFields: Readonly<Record<string, Partial<FieldAccess> | undefined>> | null
}

/** The store behind the account form around a field; absent in other forms. */
export const UserDataStoreContext = createContext<UserDataStore | null>(null)

/** Two account forms may be open side by side: each needs ids of its own for the same fields. */
export const FieldPrefixContext = createContext('')

const NO_ACCESS: FieldAccess = { required: false, editable: false }

/** Reads an observable: call it where changes are observed. */
function useAccountTypeField() {
  const store = useContext(UserDataStoreContext)
  return (name: string): FieldAccess => ({ ...NO_ACCESS, ...store?.accountTypeFields?.[name] })
}

export function useFieldAccess(name: string): FieldAccess {
  const { required, editable } = useAccountTypeField()(name)
  return { required, editable }
}
