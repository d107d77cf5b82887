/*
 * Shows who took part in a message, in one of two modals chosen by its type: the history of a
 * call, or the receivers of a written message with their delivery. Both get the same time settings
 * and, below their own content, the devices that useWaitingDevices returns for the message.
 * Nothing is drawn without oDetails, though the hooks have run by then.
 */
import { observer } from 'mobx-react-lite'
import { CallHistoryModal } from 'src/components/chat/CallHistoryModal/CallHistoryModal'
import type { ContactItemConfig } from 'src/components/contacts/ContactItem/contact-item'
import { ListsModal } from 'src/components/contacts/ListsModal/ListsModal'
import { useMessage, useSession } from 'src/components/contexts'
import { DevicesRows } from 'src/components/devices/DevicesRows/DevicesRows'
import { useTranslation } from 'src/components/UI/use-translation'
import { MessageType } from 'src/core/records/message-enums'
import { useEffect } from 'react'
import { useWaitingDevices } from './use-waiting-devices'

const RECEIVED_ROW_CONFIG: ContactItemConfig = {
  showDeliverTime: true,
  showDeliverDuration: true,
  showConnectionType: true,
}
/**
 * Adds the delivery status to what received messages show; the spread keeps both in step when a
 * field is added above.
 */
const SENT_ROW_CONFIG: ContactItemConfig = { ...RECEIVED_ROW_CONFIG, showDeliverStatus: true }

/** Whom a message went to and how it got there, or who was in a call. */
export const MessageParticipants = observer(function MessageParticipants({ onClose }: { onClose: () => void }) {
  const t = useTranslation()
  const { userId, userSettingsStore } = useSession()
  const { data, isOutgoing, oDetails, cReceiversWithStatuses, meetEverybody } = useMessage()
  // void drops the result, because React takes whatever an effect returns for its cleanup
  // function.
  useEffect(() => void meetEverybody(), [meetEverybody])
  const devices = useWaitingDevices(data.id)
  const { oTimezone, oUse24HourTime } = userSettingsStore
  if (!oDetails) return null
  // Without waiting devices this is false, which React draws as nothing, so no title stands over
  // an empty list.
  const after = devices.length > 0 && <DevicesRows title={t('content.descriptions.sync_devices')} devices={devices} />
  // A call without a senderId is taken as the user's own, so userId becomes the owner.
  if (data.type === MessageType.Call) {
    return (
      <CallHistoryModal
        title="content.descriptions.call_participants"
        ownerId={data.senderId ?? userId}
        localId={userId}
        history={oDetails.participants}
        timezone={oTimezone}
        use24HoursTime={oUse24HourTime}
        after={after}
        onConfirm={onClose}
      />
    )
  }
  // Other types, such as a request for access, have no list to show.
  if (data.type !== MessageType.Editor) return null
  return (
    <ListsModal
      title={t('content.descriptions.receivers')}
      activeIds={[userId]}
      titleParticipant={oDetails.sender ?? undefined}
      message={data}
      timezone={oTimezone}
      use24HourTime={oUse24HourTime}
      lists={cReceiversWithStatuses}
      config={isOutgoing ? SENT_ROW_CONFIG : RECEIVED_ROW_CONFIG}
      after={after}
      onConfirm={onClose}
    />
  )
})
