/*
 * Shows the store's first error as a notification and renders nothing while there is none. Closing
 * it calls `shiftError`, after which the observer shows whatever `firstError` the store holds
 * then.
 */
import { observer } from 'mobx-react-lite'
import type { UserDataStore } from 'src/stores/user-data/user-data-store'
import { Notification } from '../UI/Notification/Notification'
import { useTranslation } from '../UI/use-translation'

/** Why the server has refused the form, where that concerns no single field. */
export const FormNotice = observer(function FormNotice({ store }: { store: UserDataStore }) {
  const t = useTranslation()
  const { firstError, firstErrorNotificationType, shiftError } = store
  return (
    firstError && (
      <Notification type={firstErrorNotificationType} isFlash={firstError.flash} onClose={shiftError}>
        {t.text(firstError.message, firstError.options)}
      </Notification>
    )
  )
})
