import { type ComponentProps, useState } from 'react'
import { DEFAULT_PHONE_COUNTRY } from 'src/core/accounts/account-types'
import { LockablePhoneNumberInput } from '../UI/lockable-fields/lockable-fields'
import { useAccountForm } from './account-form'
import { guessCountry } from './guess-country'

/** A number without a country's code belongs to where the account is. */
// oxlint-disable-next-line mobx/missing-observer -- only how the form began counts
export function AccountPhoneInput(props: ComponentProps<typeof LockablePhoneNumberInput>) {
  const { form } = useAccountForm()
  const [country] = useState(() => form.getValues('country') || guessCountry() || DEFAULT_PHONE_COUNTRY)
  return <LockablePhoneNumberInput {...props} defaultCountry={country.toLowerCase()} />
}
