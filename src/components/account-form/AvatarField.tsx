import { observer } from 'mobx-react-lite'
import { useController, useWatch } from 'react-hook-form'
import { AvatarInput } from '../media/AvatarInput/AvatarInput'
import styles from './AccountForm.module.css'
import { useAccountForm } from './account-form'

/** The picture of the account. */
export const AvatarField = observer(function AvatarField() {
  const { store, form } = useAccountForm()
  const { field } = useController({ control: form.control, name: 'avatar' })
  const [firstName, lastName] = useWatch({ control: form.control, name: ['firstName', 'lastName'] })
  return (
    <AvatarInput
      name={field.name}
      value={field.value}
      className={styles.photo}
      accountType={store.accountType}
      firstName={firstName}
      lastName={lastName}
      onChange={field.onChange}
      onBlur={field.onBlur}
    />
  )
})
