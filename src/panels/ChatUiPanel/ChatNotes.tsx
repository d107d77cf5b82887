/*
 * Renders the notices that stand above the composer, each drawn by a component that reads the
 * session itself and renders nothing while it has nothing to say. Blocked addressees and mail
 * addresses follow straight from the current selection. The other two wait for something
 * asynchronous: the status of the receiving device comes through a subscription, and the
 * addressees of a returned message are read by a promise. Both keep the answer in local state,
 * which is undefined until it arrives.
 */
import { observer } from 'mobx-react-lite'
import { type ReactNode, useEffect, useState } from 'react'
import { attempt } from 'src/components/attempt'
import { useSession } from 'src/components/contexts'
import { Icon, type IconName } from 'src/components/UI/Icon/Icon'
import { LinkButton } from 'src/components/UI/LinkButton/LinkButton'
import { useTranslation } from 'src/components/UI/use-translation'
import { Environment } from 'src/core/environment/environment'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import type { OutgoingQmail } from 'src/stores/communication/outbox'
import { isFavorite } from 'src/stores/devices/device-roles'
import { type ActiveDevice, readActiveDevice } from 'src/stores/jobs/channel-rules'
import { type ContactItem, type EmailItem, ParticipantType } from 'src/stores/selection/participants'
import styles from './ChatNotes.module.css'

/** What somebody should know before they write: what keeps messages from coming or going, and who could read them. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export const ChatNotes = () => (
  <div role="status">
    <OtherReceiver />
    <BlockedAddressees />
    <MailAddressees />
    <ReturnedMessages />
  </div>
)

// oxlint-disable-next-line mobx/missing-observer -- reads no store
const Note = ({ icon, children }: { icon: IconName; children: ReactNode }) => (
  <p className={styles.note}>
    <Icon name={icon} size={16} />
    <span>{children}</span>
  </p>
)

/** The device that gets what others write to the user; undefined until the server has told it. */
function useReceivingDevice(): ActiveDevice {
  const { activeDeviceStatusesStore, userId } = useSession()
  const [device, setDevice] = useState<ActiveDevice>()
  // The same `note` function goes to subscribe and unsubscribe, so the cleanup names exactly the
  // listener that was added. Another user or store ends the old subscription before a new one
  // begins.
  useEffect(() => {
    const { subscribe, unsubscribe } = activeDeviceStatusesStore
    const note = (_id: string, status: string | null | false) => setDevice(readActiveDevice(status))
    subscribe(userId, note)
    return () => unsubscribe(userId, note)
  }, [activeDeviceStatusesStore, userId])
  return device
}

/**
 * Warns only if the current device is known, keeps no copies (neither synchronised nor a
 * favourite) and another device is known to receive. While any of this is still unknown, nothing
 * is shown, so no false warning flashes up during loading.
 */
const OtherReceiver = observer(function OtherReceiver() {
  const t = useTranslation()
  const { devicesStore } = useSession()
  const deviceId = useReceivingDevice()
  const own = devicesStore?.cCurrentDevice
  const hasCopies = own && (own.isSyncEnabled || isFavorite(own))
  if (!own || hasCopies || !deviceId || deviceId === Environment.deviceId) return null
  // The receiving device may be missing from the list or be called the same as this one. A name
  // would then be absent or misleading, so the text without a name is used.
  const name = devicesStore.oDevices.get(deviceId)?.name
  return (
    <Note icon="devices">
      {name && name !== own.name
        ? t('content.descriptions.received_on', { name })
        : t('content.descriptions.received_elsewhere')}
    </Note>
  )
})

/**
 * The list is worked out on each render from the selection and the observable blocks, so a note
 * goes away as soon as its contact is unblocked or deselected.
 */
const BlockedAddressees = observer(function BlockedAddressees() {
  const t = useTranslation()
  const { contactsStore, selectionStore, userSettingsStore } = useSession()
  return selectionStore.cContacts
    .filter(({ id }) => contactsStore.oBlocks.has(id))
    .map(contact => (
      <Note key={contact.id} icon="blocked">
        {t('content.descriptions.blocked_addressee', {
          name: getContactFullName(contact, false, userSettingsStore.oLastNameIsFirst),
        })}{' '}
        <LinkButton onClick={attempt(() => contactsStore.toggleContactBlockStatus(contact.id))}>
          {t('forms.labels.unblock_account')}
        </LinkButton>
      </Note>
    ))
})

const MailAddressees = observer(function MailAddressees() {
  const t = useTranslation()
  const hasAddresses = useSession().selectionStore.cEmailsCount > 0
  return hasAddresses && <Note icon="at">{t('content.descriptions.mail_unencrypted')}</Note>
})

/** Those that the composer can't have back yet. */
const ReturnedMessages = observer(function ReturnedMessages() {
  // Compared by identity, not by id: the message is left out only while cReturnable is the same
  // object as the one in oQmails.
  const { oQmails, cReturnable } = useSession().communicationStore.returned
  return oQmails.filter(qmail => qmail !== cReturnable).map(qmail => <ReturnedMessage key={qmail.id} qmail={qmail} />)
})

const ReturnedMessage = observer(function ReturnedMessage({ qmail }: { qmail: OutgoingQmail }) {
  const t = useTranslation()
  const { communicationStore, userSettingsStore } = useSession()
  const { returned } = communicationStore
  const [people, setPeople] = useState<readonly (ContactItem | EmailItem)[]>()
  // The participants come grouped by list, and flat() makes one row of them: { To: [a], Cc: [b] }
  // becomes [a, b]. If reading fails, the error is logged and the state stays as it was, so a
  // message whose addressees were never read gets no note.
  useEffect(() => {
    const read = async () => setPeople(Object.values(await returned.getParticipants(qmail.selectionData)).flat())
    read().catch(error => console.error('The addressees of a message could not be read', error))
  }, [qmail, returned])
  const names = people?.map(person =>
    person.type === ParticipantType.Email
      ? person.email
      : getContactFullName(person.contact, false, userSettingsStore.oLastNameIsFirst),
  )
  // Undefined means not read yet, whereas an empty array is a real answer: it joins to '' and the
  // text for a message to oneself takes its place.
  if (!names) return null
  return (
    <Note icon="paperPlane">
      {t('content.descriptions.returned_message', { names: names.join('; ') || t('buttons.message_to_myself') })}{' '}
      <LinkButton onClick={() => void returned.open(qmail)}>{t('buttons.show')}</LinkButton>
    </Note>
  )
})
