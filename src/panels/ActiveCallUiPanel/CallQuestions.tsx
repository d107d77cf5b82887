/*
 * Shows the dialogs that a call can raise: merging calls, an overload warning, adding people, and
 * choosing a screen to share. Each stands or goes by observable state of the call, so several can
 * be there at once, and answers go back through the call's own methods. Adding people has two
 * faces, the proposals of others and a free search, and which one opens depends on what was
 * waiting at that moment.
 */
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { MergeQuestion } from 'src/components/calls/MergeQuestion/MergeQuestion'
import { AssignUserModal } from 'src/components/contacts/AssignUser/AssignUserModal'
import { SearchContext, useCall, useRoot, useSession } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { useTranslation } from 'src/components/UI/use-translation'
import type { SearchManager } from 'src/stores/search/search-manager'
import { DesktopSourcesModal } from './DesktopSourcesModal'
import { ProposalsModal } from './ProposalsModal'

/**
 * Handed to the picker as its limit; the list that comes back is not cut here.
 */
const MAX_PICKED = 100

/**
 * Whom to add: those whom others have proposed, or anybody. Whoever is already choosing goes on; the number at the button
 * tells them of proposals.
 */
const AddPeople = observer(function AddPeople({ search }: { search: SearchManager }) {
  const t = useTranslation()
  const session = useSession()
  const { sessionsStore } = useRoot()
  const { oProposeList, closeCallSearch, inviteParticipants, resolveParticipantsProposals } = useCall()
  // The initial value counts only at mounting and there is no setter, so this stays as it was when
  // the search opened. With no proposals it is true, and one that arrives later doesn't replace
  // the picker under somebody's hands. With two waiting it is false and the proposals come first.
  const [isChoosing] = useState(!oProposeList.length)
  if (oProposeList.length && !isChoosing) {
    return (
      <ProposalsModal
        contacts={oProposeList}
        onAnswer={(id, isWanted) => void resolveParticipantsProposals(id, isWanted)}
      />
    )
  }
  // Also reached from the proposals: once the last is answered and the list is empty, the picker
  // follows for as long as the search store is there.
  return (
    <SearchContext value={search}>
      <AssignUserModal
        title={t('headers.dialogs.invite_participant')}
        maxUsersAmount={MAX_PICKED}
        alreadySelected={[]}
        onClose={closeCallSearch}
        onConfirm={users => {
          // Deleted users can't be invited and are left out: of 1, 2 (deleted) and 3, the ids 1
          // and 3 go on. The picker closes without waiting for the invitations.
          void inviteParticipants(users.filter(({ deleted }) => !deleted).map(({ id }) => id))
          closeCallSearch()
        }}
        onProfileClick={({ id }) => {
          // Three steps bring the profile into sight: the call's session becomes the one shown,
          // its fullscreen panel gives way, and only then the profile opens.
          sessionsStore.setActiveSessionId(session.userId) // the window may show another user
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
  // Absent outside the desktop application, and then the choice of sources stays away even if the
  // call asks for it.
  const { desktopApi } = useRoot()
  const { userSettingsStore } = useSession()
  const call = useCall()
  // The overload dialog shows while its state is exactly 1; confirming sets 2, which takes it
  // away.
  const { cpuMonitor, oParticipants, oSearchStore, oShowDesktopSources, startScreensharing, setShowDesktopSources } =
    call
  // The switch in the dialog writes the user's setting, and confirming passes on the value of the
  // latest render, so the choice is also there the next time.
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
      {oSearchStore && <AddPeople search={oSearchStore} />}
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
