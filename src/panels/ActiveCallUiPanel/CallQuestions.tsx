import { observer } from 'mobx-react-lite'
import { AssignUserModal } from 'src/components/contacts/AssignUser/AssignUserModal'
import { ContactItem } from 'src/components/contacts/ContactItem/ContactItem'
import { SearchContext, useCall, useRoot, useSession } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { Icon } from 'src/components/UI/Icon/Icon'
import { useTranslation } from 'src/components/UI/use-translation'
import type { CallParticipantStore } from 'src/stores/calls/call-participant-store'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import styles from './CallQuestions.module.css'
import { DesktopSourcesModal } from './DesktopSourcesModal'
import { ProposalsModal } from './ProposalsModal'

const MAX_PICKED = 100

/** Somebody in the call wants it to go on within another one of theirs. */
const MergeQuestion = observer(function MergeQuestion({ participant }: { participant: CallParticipantStore }) {
  const t = useTranslation()
  const { oLastNameIsFirst } = useSession().userSettingsStore
  const { oMergeRequestedCall: request, callStore, declineMerge } = participant
  if (!request) return null
  const [asker] = request.participants
  return (
    <ConfirmModal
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

/** Whom to add: those whom others have proposed, or anybody. */
const AddPeople = observer(function AddPeople() {
  const t = useTranslation()
  const session = useSession()
  const { oSearchStore, oProposeList, closeCallSearch, inviteParticipants, resolveParticipantsProposals } = useCall()
  if (!oSearchStore) return null
  if (oProposeList.length) {
    return (
      <ProposalsModal
        contacts={oProposeList}
        onAnswer={(id, isWanted) => void resolveParticipantsProposals(id, isWanted)}
      />
    )
  }
  return (
    <SearchContext value={oSearchStore}>
      <AssignUserModal
        title={t('headers.dialogs.invite_participant')}
        maxUsersAmount={MAX_PICKED}
        alreadySelected={[]}
        onClose={closeCallSearch}
        onConfirm={users => {
          void inviteParticipants(users.filter(({ deleted }) => !deleted).map(({ id }) => id))
          closeCallSearch()
        }}
        onProfileClick={({ id }) => {
          session.panelsStore.setFullscreenPanel(null)
          session.openViewProfile(id)
        }}
      />
    </SearchContext>
  )
})

/** What the call asks of its user, and what they choose in it. */
export const CallQuestions = observer(function CallQuestions() {
  const t = useTranslation()
  const { desktopApi } = useRoot()
  const { userSettingsStore } = useSession()
  const call = useCall()
  const { cpuMonitor, oParticipants, oShowDesktopSources, startScreensharing, setShowDesktopSources } = call
  const { oShareAudioDesktop, setShareAudioDesktop } = userSettingsStore
  return (
    <>
      {oParticipants.map(participant => (
        <MergeQuestion key={participant.userId} participant={participant} />
      ))}
      {cpuMonitor.oOverloadModal === 1 && (
        <ConfirmModal
          warning
          title={t('content.descriptions.overload_title')}
          description={t('content.descriptions.overload_desc')}
          onConfirm={() => cpuMonitor.setOverloadModal(2)}
        />
      )}
      <AddPeople />
      {oShowDesktopSources && desktopApi && (
        <DesktopSourcesModal
          shareAudio={oShareAudioDesktop}
          getDesktopSource={desktopApi.getSharingSources}
          onShareAudio={setShareAudioDesktop}
          onClose={() => setShowDesktopSources(false)}
          onConfirm={sourceId => void startScreensharing({ sourceId, shareAudio: oShareAudioDesktop })}
        />
      )}
    </>
  )
})
