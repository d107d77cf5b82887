/*
 * Asks for confirmation before a message is deleted, along with the one it is linked to if the
 * user leaves the checkbox on. It gathers from the jobs, the receivers' statuses, the unsent mails
 * and an asynchronous lookup whether something is still on its way, and warns if so. The choice in
 * the checkbox changes both the warnings and what confirmDeletion gets.
 */
import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { attempt } from 'src/components/attempt'
import { useMessage, useSession } from 'src/components/contexts'
import { Checkbox } from 'src/components/UI/Checkbox/Checkbox'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'
import { DeliverStatus, MessageType } from 'src/core/records/message-enums'
import type { ReceiverStatus } from 'src/storage/records'
import { isDelivery } from 'src/stores/jobs/job-rules'

/** Asks before a message leaves this device. */
export const MessageDeletionModal = observer(function MessageDeletionModal() {
  const t = useTranslation()
  const { data, isOutgoing, oDeliverStatuses, cancelDeletion, confirmDeletion } = useMessage()
  const [includeLinked, setIncludeLinked] = useState(true)
  // For "m" linked to "before" this is both ids while the box is checked, and "m" alone after it
  // is cleared.
  const messagesIds = [data.id, ...(includeLinked && data.linkedId ? [data.linkedId] : [])]
  const { jobsManagerStore, communicationStore, userId } = useSession()
  const [isLinkedAwaited, setIsLinkedAwaited] = useState(false)
  // Kept apart from the checkbox, so switching it doesn't start the lookup again. A failed lookup
  // counts as awaited: a needless warning is better than a missing one.
  useEffect(() => {
    const isAwaited = () => communicationStore.deletion.isLinkedAwaited(data.id)
    if (data.linkedId) isAwaited().then(setIsLinkedAwaited, () => setIsLinkedAwaited(true))
  }, [communicationStore, data])
  const uncopied = jobsManagerStore.findUncopied({ messagesIds })
  // Another own device may deliver it, which then ends, too.
  const isWaiting = ([id, { deliverTime, deliverStatus }]: [string, ReceiverStatus]) =>
    id !== userId && !deliverTime && (!deliverStatus || deliverStatus === DeliverStatus.Delegated)
  // One reason is enough. A receiver with neither a time nor a status, or with Delegated, is
  // waited for; one whose delivery has failed is not. The statuses are read for outgoing written
  // messages only, and the lookup counts only while the linked message is to go too.
  const isOnItsWay =
    (includeLinked && isLinkedAwaited) ||
    (isOutgoing && data.type === MessageType.Editor && [...oDeliverStatuses].some(isWaiting)) ||
    messagesIds.some(id => jobsManagerStore.messageIndex.list(id).some(isDelivery)) ||
    communicationStore.cUnsentQmails.some(({ id }) => messagesIds.includes(id))
  return (
    <ConfirmModal
      warning
      title={t('content.descriptions.delete_message_title')}
      description={t('content.descriptions.delete_message_desc')}
      beforeContent={
        <>
          {isOnItsWay && <p>{t('content.descriptions.delete_all_pending_jobs_content')}</p>}
          {uncopied.length > 0 && (
            <p>{t('content.descriptions.delete_before_copied', { devices: uncopied.join(', ') })}</p>
          )}
        </>
      }
      onCancel={cancelDeletion}
      onConfirm={attempt(() => confirmDeletion(includeLinked))}
    >
      {data.linkedId && (
        <Checkbox
          name="follow_up"
          label={t('content.descriptions.include_follow_up_qmails')}
          value={includeLinked}
          onChange={setIncludeLinked}
        />
      )}
    </ConfirmModal>
  )
})
