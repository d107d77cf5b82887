/*
 * Lists the given contacts in a dialog that only informs: each row gets its contact and nothing
 * else, and the one action handed on is the confirmation. Closing the dialog is left to the
 * caller, through onConfirm.
 */
import type { ShortContact } from 'src/storage/records'
import { ContactItem } from '../ContactItem/ContactItem'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { useTranslation } from '../../UI/use-translation'

type Props = { contacts: readonly ShortContact[]; onConfirm: () => void }

/** Addressees whose accounts don't exist any more. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function DeletedUsersModal({ contacts, onConfirm }: Props) {
  const t = useTranslation()
  return (
    <ConfirmModal title={t('content.labels.following_deleted')} noSidePaddings onConfirm={onConfirm}>
      {contacts.map(contact => (
        <ContactItem key={contact.id} contactData={contact} />
      ))}
    </ConfirmModal>
  )
}
