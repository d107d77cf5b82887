import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { AccountType } from 'src/core/account-types'
import { QmailVisibleLines } from 'src/core/setting-options'
import type { ShortContact } from 'src/storage/records'
import { useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { getAccountTypeIcon } from '../../UI/Avatar/account-type-icon'
import { useTranslation } from '../../UI/use-translation'
import { useOnlineStatus } from '../use-online-status'
import styles from './ContactActions.module.css'
import { ContactBooksActions } from './ContactBooksActions'

const SELECTED_IDS_SEPARATOR = '\u00a0\r\n'

type Props = {
  contact: ShortContact
  /** Adds what opens and collapses the messages of the chat. */
  showChatActions?: boolean
  showViewProfile?: boolean
  /** The menu is about the user. */
  selfMode?: boolean
  onClose: () => void
}

// A browser may refuse the clipboard: then nothing is copied.
const copy = (text: string) => navigator.clipboard?.writeText(text).catch(() => undefined)
const ignore = () => undefined

/** What can be done with one contact. */
export const ContactActions = observer(function ContactActions(props: Props) {
  const { contact, showChatActions, showViewProfile, selfMode, onClose } = props
  const t = useTranslation()
  const session = useSession()
  const { contactBooksManagerStore, communicationStore, contactsStore, selectionStore, chatStore } = session
  const isOnline = useOnlineStatus(contact.id)
  const { id, deleted } = contact
  const isBlocked = contactsStore.oBlocks.has(id)
  const unreadCount = contactBooksManagerStore.oChats.get(id)?.statuses?.unreadCount
  const isGuest = contact.accountType === AccountType.Guest
  const isOther = !selfMode
  const isOfflineGuest = isGuest && !isOnline
  const isReachable = isOther && !deleted && !isOfflineGuest
  const isInBook = contactBooksManagerStore.cSortedContactBooks.some(({ oMembers }) => oMembers.has(id))
  const openProfile = session.openViewProfile
  const visibleLines = session.userSettingsStore.oQmailVisibleLines

  const closing = (action: () => unknown) => () => {
    onClose()
    action()
  }
  const showAllMessages = (isOpened: boolean) => {
    chatStore.switchMessagesContent(isOpened)
    session.userSettingsStore.setQmailVisibleLines(Number(isOpened ? QmailVisibleLines.All : QmailVisibleLines._1))
  }
  const sections: ReactNode[] = [
    !session.isGuest && !isGuest && !deleted && isOther && (
      <>
        <b className={styles.title}>{t('content.labels.assign_to')}:</b>
        <ContactBooksActions contactId={id} />
      </>
    ),
    isOther && (
      <>
        {!!unreadCount && (
          <ActionButton icon="mailTo" onClick={() => void communicationStore.readAllMessages(id).catch(ignore)}>
            {t('forms.labels.read_all_messages')}
          </ActionButton>
        )}
        {showViewProfile && openProfile && !deleted && !isGuest && (
          <ActionButton
            icon={getAccountTypeIcon(contact.accountType, contact.gender)}
            onClick={closing(() => openProfile(id))}
          >
            {t('buttons.manage_contact')}
          </ActionButton>
        )}
        {isReachable && (
          <>
            <ActionButton icon="copy" onClick={closing(() => copy(id))}>
              {t('buttons.copy_quorl_id')}
            </ActionButton>
            <ActionButton
              icon="copy"
              onClick={closing(() =>
                copy(selectionStore.cContacts.map(selected => selected.id).join(SELECTED_IDS_SEPARATOR)),
              )}
            >
              {t('buttons.copy_selected_quorl_ids')}
            </ActionButton>
            <ActionButton
              icon={isBlocked ? 'lockInactiveDisabled' : 'lockActiveDisabled'}
              onClick={closing(() => void contactsStore.toggleContactBlockStatus(id).catch(ignore))}
            >
              {t(isBlocked ? 'forms.labels.unblock_account' : 'forms.labels.block_account')}
            </ActionButton>
          </>
        )}
      </>
    ),
    isOther && (
      <>
        <ActionButton icon="trashcan" onClick={closing(() => communicationStore.setDeleteChatHistoryModal(id))}>
          {t('buttons.delete_contact_history')}
        </ActionButton>
        {!isGuest && deleted && isInBook && (
          <ActionButton icon="times" onClick={closing(() => contactBooksManagerStore.setDeleteContactId(id))}>
            {t('buttons.remove_contact')}
          </ActionButton>
        )}
      </>
    ),
    showChatActions && (
      <>
        <ActionButton
          icon="arrowDown"
          activeIcon={visibleLines === Number(QmailVisibleLines._1)}
          onClick={closing(() => showAllMessages(false))}
        >
          {t('forms.labels.close_messages')}
        </ActionButton>
        <ActionButton icon="arrowUp" activeIcon={visibleLines < 0} onClick={closing(() => showAllMessages(true))}>
          {t('forms.labels.open_messages')}
        </ActionButton>
      </>
    ),
  ]
  return sections.map(
    (section, i) =>
      section && (
        <div key={i} className={styles.section}>
          {section}
        </div>
      ),
  )
})
