/*
 * Lists contacts in a dialog where the user accepts or declines each one, or all at once with the
 * dialog's own two buttons. Each answer leaves through onAnswer and nothing is kept here, so the
 * parent has to take answered contacts out of the list. One settled flag, which follows that list,
 * holds back all the controls after a change.
 */
import { ContactItem } from 'src/components/contacts/ContactItem/ContactItem'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { IconButton } from 'src/components/UI/IconButton/IconButton'
import { useSettled } from 'src/components/UI/use-settled'
import { useTranslation } from 'src/components/UI/use-translation'
import type { ShortContact } from 'src/storage/records'
import styles from './CallQuestions.module.css'

type Props = {
  contacts: readonly ShortContact[]
  /** To one of them, or to all: null. */
  onAnswer: (id: string | null, isWanted: boolean) => void
}

/** Whom the other members want in the call. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ProposalsModal({ contacts, onAnswer }: Props) {
  const t = useTranslation()
  // Somebody has just come, or moved up under the second press of a double click.
  const isSettled = useSettled(contacts, contacts)
  // Made once for each of the two buttons, with its answer fixed. They are only pseudo-disabled
  // and stay enabled in the DOM, so a press can still arrive and has to be stopped here; the
  // buttons beside a contact are really disabled and need no such check.
  const answerAll = (isWanted: boolean) => () => isSettled && onAnswer(null, isWanted)
  return (
    <ConfirmModal
      comesByItself
      title={t('headers.content.proposed_participants')}
      contentClassName={styles.people}
      noSidePaddings
      pseudoDisabled={!isSettled}
      onCancel={answerAll(false)}
      onConfirm={answerAll(true)}
    >
      {contacts.map(contact => (
        <ContactItem
          key={contact.id}
          contactData={contact}
          rightContent={
            <span className={styles.answers}>
              <IconButton
                icon="times"
                tooltipText={t('buttons.call_decline')}
                disabled={!isSettled}
                onClick={() => onAnswer(contact.id, false)}
              />
              <IconButton
                icon="swift"
                tooltipText={t('buttons.add')}
                disabled={!isSettled}
                onClick={() => onAnswer(contact.id, true)}
              />
            </span>
          }
        />
      ))}
    </ConfirmModal>
  )
}
