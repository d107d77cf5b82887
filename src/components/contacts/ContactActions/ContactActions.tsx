/*
 * Builds the menu entries for one contact out of the session's stores. A few flags worked out at
 * the start (deleted, guest, online, own account) decide which groups and entries are drawn, and
 * the presses go straight to the stores. As an observer, the menu follows changes of blocks,
 * unread counts and books while it is open. The entries that open and collapse messages hang on
 * showChatActions alone, so they can appear in the user's own menu too.
 */
import { labelled } from 'src/core/language/i18n'
import { observer } from 'mobx-react-lite'
import { AccountType } from 'src/core/accounts/account-types'
import { QmailVisibleLines } from 'src/core/settings/setting-options'
import type { ShortContact } from 'src/storage/records'
import { attempt } from '../../attempt'
import { useSession } from '../../contexts'
import { copyText } from '../../copy-text'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { ActionGroup } from '../../UI/ActionButton/ActionGroup'
import { getAccountTypeIcon } from '../../UI/Avatar/account-type-icon'
import { useTranslation } from '../../UI/use-translation'
import { useOnlineStatus } from '../use-online-status'
import { ContactBooksActions } from './ContactBooksActions'

/**
 * Stands between copied ids, not after the last one: two ids give the first, a no-break space, a
 * line break and the second.
 */
const SELECTED_IDS_SEPARATOR = '\u00a0\r\n'

type Props = {
  contact: ShortContact
  /** Adds what opens and collapses the messages of the chat. */
  showChatActions?: boolean
  /**
   * Has an effect only for another person's account that is neither deleted nor a guest.
   */
  showViewProfile?: boolean
  /** The menu is about the user. */
  selfMode?: boolean
}

/** What can be done with one contact. */
export const ContactActions = observer(function ContactActions(props: Props) {
  const { contact, showChatActions, showViewProfile, selfMode } = props
  const t = useTranslation()
  const session = useSession()
  const { contactBooksManagerStore, communicationStore, contactsStore, selectionStore, chatStore } = session
  // The hook is called for each kind of contact, as hooks must run on every render; the result
  // matters below only for guests.
  const isOnline = useOnlineStatus(contact.id)
  const { id, deleted } = contact
  const isBlocked = contactsStore.oBlocks.has(id)
  // Undefined where there is no chat or no status. That hides the entry for reading all messages
  // just as a count of 0 does.
  const unreadCount = contactBooksManagerStore.oChats.get(id)?.statuses?.unreadCount
  const isGuest = contact.accountType === AccountType.Guest
  const isOther = !selfMode
  // Being offline matters for guests only; other accounts keep their entries whether online or
  // not.
  const isOfflineGuest = isGuest && !isOnline
  // Guards copying the id, copying the selected ids and blocking. A guest who is online has all
  // three and loses them on going offline; a deleted contact has none.
  const isReachable = isOther && !deleted && !isOfflineGuest
  // Needed for deleted contacts: one that still stands in some book gets an entry for removing it,
  // since assigning to books is no longer offered.
  const isInBook = contactBooksManagerStore.cSortedContactBooks.some(({ oMembers }) => oMembers.has(id))
  const visibleLines = session.userSettingsStore.oQmailVisibleLines

  // Does two things that belong together: switches the messages of the chat and stores the choice
  // in the user's settings. Without the second step the tick beside the two entries, which is read
  // from the setting, would not follow.
  const showAllMessages = (isOpened: boolean) => {
    chatStore.switchMessagesContent(isOpened)
    // The setting is held as a number, so the option is converted here, as it is where the entries
    // compare it.
    session.userSettingsStore.setQmailVisibleLines(Number(isOpened ? QmailVisibleLines.All : QmailVisibleLines._1))
  }
  return (
    <>
      {!session.isGuest && !isGuest && !deleted && isOther && (
        <ActionGroup title={labelled(t('content.labels.assign_to'))}>
          <ContactBooksActions contactId={id} />
        </ActionGroup>
      )}
      {isOther && (
        <ActionGroup>
          {!!unreadCount && (
            <ActionButton icon="mailTo" keepsOpen onClick={attempt(() => communicationStore.readAllMessages(id))}>
              {t('forms.labels.read_all_messages')}
            </ActionButton>
          )}
          {showViewProfile && !deleted && !isGuest && (
            <ActionButton
              icon={getAccountTypeIcon(contact.accountType, contact.gender)}
              onClick={() => session.openViewProfile(id)}
            >
              {t('buttons.manage_contact')}
            </ActionButton>
          )}
          {isReachable && (
            <>
              <ActionButton icon="copy" onClick={() => copyText(id)}>
                {t('buttons.copy_quorl_id')}
              </ActionButton>
              <ActionButton
                icon="copy"
                onClick={() =>
                  copyText(selectionStore.cContacts.map(selected => selected.id).join(SELECTED_IDS_SEPARATOR))
                }
              >
                {t('buttons.copy_selected_quorl_ids')}
              </ActionButton>
              <ActionButton
                icon={isBlocked ? 'lockInactiveDisabled' : 'lockActiveDisabled'}
                onClick={attempt(() => contactsStore.toggleContactBlockStatus(id))}
              >
                {t(isBlocked ? 'forms.labels.unblock_account' : 'forms.labels.block_account')}
              </ActionButton>
            </>
          )}
        </ActionGroup>
      )}
      {isOther && (
        <ActionGroup>
          <ActionButton icon="trashcan" onClick={() => communicationStore.setDeleteChatHistoryModal(id)}>
            {t('buttons.delete_contact_history')}
          </ActionButton>
          {!isGuest && deleted && isInBook && (
            <ActionButton icon="times" onClick={() => contactBooksManagerStore.setDeleteContactId(id)}>
              {t('buttons.remove_contact')}
            </ActionButton>
          )}
        </ActionGroup>
      )}
      {showChatActions && (
        <ActionGroup>
          <ActionButton
            icon="arrowDown"
            activeIcon={visibleLines === Number(QmailVisibleLines._1)}
            onClick={() => showAllMessages(false)}
          >
            {t('forms.labels.close_messages')}
          </ActionButton>
          <ActionButton icon="arrowUp" activeIcon={visibleLines < 0} onClick={() => showAllMessages(true)}>
            {t('forms.labels.open_messages')}
          </ActionButton>
        </ActionGroup>
      )}
    </>
  )
})
