/*
 * Connects the avatar input to the form's `avatar` value, with its rules, and passes it the
 * account type and the name typed so far.
 */
import { observer } from 'mobx-react-lite'
import { useWatch } from 'react-hook-form'
import { ConnectedController } from '../forms/ConnectedController'
import { AvatarInput } from '../media/AvatarInput/AvatarInput'
import styles from './AccountForm.module.css'
import { useAccountForm } from './account-form'
import { getRules } from './field-rows'

/** The picture of the account. */
export const AvatarField = observer(function AvatarField() {
  const { store, form } = useAccountForm()
  // Watched rather than read once, so the input gets the new name as soon as either name field
  // changes.
  const [firstName, lastName] = useWatch({ control: form.control, name: ['firstName', 'lastName'] })
  return (
    <ConnectedController
      as={AvatarInput}
      control={form.control}
      rules={getRules('avatar')}
      componentProps={{ name: 'avatar', className: styles.photo, accountType: store.accountType, firstName, lastName }}
    />
  )
})
