/*
 * Asks the user whether to accept a merge that another participant requested, and draws nothing
 * while there is no request. The request sits on the participant's store, so this component
 * appears and goes as that value changes. Confirming passes the id of the requested call to the
 * call store, cancelling calls the participant's own decline.
 */
import { observer } from 'mobx-react-lite'
import type { CallParticipantStore } from 'src/stores/calls/call-participant-store'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { ContactItem } from '../../contacts/ContactItem/ContactItem'
import { useSession } from '../../contexts'
import { ConfirmModal } from '../../UI/ConfirmModal/ConfirmModal'
import { Icon } from '../../UI/Icon/Icon'
import { useTranslation } from '../../UI/use-translation'
import styles from './MergeQuestion.module.css'

/** Somebody in the call wants it to go on within another one of theirs. */
export const MergeQuestion = observer(function MergeQuestion({ participant }: { participant: CallParticipantStore }) {
  const t = useTranslation()
  const { oLastNameIsFirst } = useSession().userSettingsStore
  const { oMergeRequestedCall: request, callStore, declineMerge } = participant
  // Stands below the hooks, which have to run in the same order on every draw.
  if (!request) return null
  // The first participant counts as the one who asks: the description names them, and the crown
  // goes to the same object.
  const [asker] = request.participants
  return (
    <ConfirmModal
      key={request.callId} // another one is another question
      comesByItself
      title={t('content.labels.call_merge')}
      description={t('content.labels.user_requested_merge', {
        name: getContactFullName(asker, false, oLastNameIsFirst),
      })}
      contentClassName={styles.people}
      noSidePaddings
      onCancel={declineMerge}
      onConfirm={() => callStore.confirmMerge(request.callId)}
    >
      {request.participants.map(contact => (
        <ContactItem
          key={contact.id}
          contactData={contact}
          topRightAvatarContent={contact === asker && <Icon name="crown" size={16} />}
        />
      ))}
    </ConfirmModal>
  )
})
