/*
 * The bar above a conversation: search, calls, sending the message, and a menu for the contact.
 * CallButtons decides from the selection whether a call makes sense at all and otherwise renders
 * nothing. ChatHeader adds the actions that depend on the draft and on the active contact. For
 * somebody reached through an invitation link, both ask the link's parser store which ways of
 * contact it allows.
 */
import { observer } from 'mobx-react-lite'
import { attempt } from 'src/components/attempt'
import { sendMessage } from 'src/components/chat/send-message'
import { MessagesSearch } from 'src/components/chat/MessagesSearch/MessagesSearch'
import { ContactActions } from 'src/components/contacts/ContactActions/ContactActions'
import { useRoot, useSession } from 'src/components/contexts'
import { Button } from 'src/components/UI/Button/Button'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import { PanelId } from 'src/core/base/panel-id'
import { ListType } from 'src/core/records/record-enums'
import { ParticipantType } from 'src/stores/selection/participants'
import { FullscreenButton } from '../FullscreenButton'
import styles from './ChatUiPanel.module.css'

/** The back end rings no more at once. */
const MAX_CALLED = 100

/** The calls that the addressees can be reached by. */
const CallButtons = observer(function CallButtons() {
  const t = useTranslation()
  const { oUrlComParserStore: invitation } = useRoot().oUrlParserManagerStore
  const { selectionStore, callManagerStore: calls } = useSession()
  const { cHasServiceContacts, cContactsCount, oActiveGuestContactOnline, cActiveContact, cHasInvitee } = selectionStore
  // Compared with `false` on purpose: null, when no guest's presence is known, doesn't stand in
  // the way. A guest known to be offline does, and so does a deleted contact.
  const isReachable = oActiveGuestContactOnline !== false && !cActiveContact?.deleted
  // No contacts, or 101 of them, means no buttons at all, not disabled ones.
  if (cHasServiceContacts || !cContactsCount || cContactsCount > MAX_CALLED || !isReachable) return null
  // All who are called see each other.
  const blindCopies = selectionStore.cOrderedParticipantsMap[ListType.Bcc]
  // One contact in To and one in Bcc make a count of 2, and the call would show the hidden one to
  // the other. A single contact in Bcc passes, and so do mere email addresses there, as they
  // aren't rung.
  if (cContactsCount > 1 && blindCopies.some(({ type }) => type === ParticipantType.Contact)) return null
  // The inviter goes along only for an invitee; other calls leave the choice of whom to ring to
  // the selection. The buttons follow the same split: an invitee can be called with video or audio
  // only if the invitation has it, and without an invitation both are disabled.
  const call = (withVideo: boolean) => void calls.makeCall(withVideo, cHasInvitee ? invitation?.cInviter : undefined)
  return (
    <>
      <Button
        icon="videoCall"
        tooltipText={t('content.labels.start_video_call')}
        disabled={cHasInvitee && !invitation?.cHasVideo}
        onClick={() => call(true)}
      />
      <Button
        icon="audioCall"
        tooltipText={t('content.labels.start_audio_call')}
        disabled={cHasInvitee && !invitation?.cHasAudio}
        onClick={() => call(false)}
      />
    </>
  )
})

/** Search, and what is done with the addressees and the message that is being written. */
export const ChatHeader = observer(function ChatHeader() {
  const t = useTranslation()
  const { oUrlComParserStore: invitation } = useRoot().oUrlParserManagerStore
  const session = useSession()
  // The stores are taken apart for reading, but sendMessage below gets the whole session.
  const { selectionStore, chatStore, editorStore } = session
  const { cActiveContact, oSelfMode, cHasInvitee } = selectionStore
  // The active contact comes first. In self mode without one, the menu is about one's own account;
  // if neither applies, this is empty and the menu is left out.
  const contact = cActiveContact ?? (oSelfMode ? session.cFormattedUserData : null)
  return (
    <SubHeader>
      <div className={styles.acting}>
        <MessagesSearch />
        <CallButtons />
        {chatStore.cCanSendMessage && (
          <Button
            icon="paperPlane"
            tooltipText={t('content.labels.send_message')}
            disabled={editorStore.cIsEmpty || (cHasInvitee && !invitation?.cHasQmail)}
            onClick={attempt(() => sendMessage(session))}
          />
        )}
        {contact && (
          <PopupActions openerTooltipText={t('buttons.more_options')}>
            {() => <ContactActions contact={contact} showChatActions showViewProfile selfMode={oSelfMode} />}
          </PopupActions>
        )}
      </div>
      <FullscreenButton panel={PanelId.Dialog} />
    </SubHeader>
  )
})
