import { useEffect } from 'react'
import type { UseFormReturn } from 'react-hook-form'
import type { RegisterStore } from 'src/stores/auth/register-store'
import type { UserFormValues } from 'src/stores/user-data/form-values'
import { guessCountry } from './guess-country'

type Prefill = Pick<UserFormValues, 'privateEmail' | 'userName' | 'firstName' | 'lastName'>

/** What a link to the registration says about the person. */
function readLink({ _root }: RegisterStore): Partial<Prefill> {
  const values = _root.oUrlParserManagerStore.oUrlAuthParserStore?.oValues
  if (!values) return {}
  const [email, firstName, lastName] = ['em', 'fn', 'ln'].map(name => (values[name] as string | undefined) ?? '')
  const known = Object.entries({ privateEmail: email, userName: email, firstName, lastName })
  return Object.fromEntries(known.filter(([, value]) => value))
}

export function createStartValues(store: RegisterStore): UserFormValues {
  // Whoever comes back from the code may be somebody else, and the field can show what it holds.
  if (store.submitted) return { ...store.formValues, password: '' }
  const hasPerson = store._root.oUrlParserManagerStore.oUrlAuthParserStore?.cHaveEntityInfo ?? false
  // Nobody is given a country behind a fold that they never open.
  const country = store.accountTypeFields?.country?.required ? guessCountry() : ''
  return { ...store.formValues, country, cwc: hasPerson, ...readLink(store) }
}

/** A link may arrive while somebody types: it fills in only what is still empty. */
export function usePrefill(form: UseFormReturn<UserFormValues>, store: RegisterStore) {
  const link = store._root.oUrlParserManagerStore.oUrlAuthParserStore
  const values = link?.oValues
  const hasPerson = link?.cHaveEntityInfo ?? false
  useEffect(() => {
    if (!values || store.submitted) return
    if (hasPerson) form.setValue('cwc', true)
    for (const [name, value] of Object.entries(readLink(store)) as [keyof Prefill, string][]) {
      if (!form.getValues(name)) form.setValue(name, value)
    }
  }, [form, store, values, hasPerson])
}
