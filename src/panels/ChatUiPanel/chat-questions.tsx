/*
 * Holds the dialogs of the chat panel as a table and renders one observer for each row. A row
 * either names a component together with a test for whether it is open, or turns the state of a
 * store into a question for the shared QuestionModal. No row keeps state of its own: a dialog
 * appears when its store field is filled and goes when that field is emptied, which is up to the
 * handlers taken from the stores. Since each row observes for itself, a change in one store field
 * renders just the rows that read it.
 */
import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { DeletedUsersModal } from 'src/components/contacts/DeletedUsersModal/DeletedUsersModal'
import { InviteConferenceModal } from 'src/components/contacts/InviteConferenceModal/InviteConferenceModal'
import { QuickInviteModal } from 'src/components/contacts/QuickInviteModal/QuickInviteModal'
import { useSession } from 'src/components/contexts'
import { ConfirmModal } from 'src/components/UI/ConfirmModal/ConfirmModal'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { ListType } from 'src/core/record-enums'
import type { SessionStore } from 'src/stores/session/session-store'
import { type Question, QuestionModal } from '../Private/QuestionModal'

/** A dialog of the chat panel: a question, or a component of its own. Null while it is closed. */
type Row = { name: string } & (
  | { Modal: ComponentType; isOpen(session: SessionStore): unknown }
  | { Modal?: undefined; ask(session: SessionStore): Question | null }
)

/**
 * Reads the progress itself, so each new percentage is drawn here. It checks for null once more
 * because it observes the field independently of its row.
 */
const SavingProgress = observer(function SavingProgress() {
  const progress = useSession().chatStore._chatFileSaveStore.oFileSaveProgress
  return (
    progress && (
      <ConfirmModal title={progress.name}>
        <ProgressBar progress={progress.percentage} />
      </ConfirmModal>
    )
  )
})

const DeletedUsers = observer(function DeletedUsers() {
  const { oDeletedUsersModal, closeDeletedUsersModal } = useSession().chatStore
  return oDeletedUsersModal && <DeletedUsersModal contacts={oDeletedUsersModal} onConfirm={closeDeletedUsersModal} />
})

/** Nobody learns who else gets the message. */
function hideAddressees({ selectionStore }: SessionStore) {
  // Only entries under To move to Bcc, so To: a, b and Cc: c become Bcc: a, b and Cc: c. Ids and
  // order stay the same.
  const { oParticipants, setParticipants } = selectionStore
  const hidden = Array.from(oParticipants, ([id, participant]) => {
    const listType = participant.listType === ListType.To ? ListType.Bcc : participant.listType
    return [id, { ...participant, listType }] as const
  })
  // A new Map with copied participants is handed over in one go; the objects held so far are not
  // changed in place.
  setParticipants(new Map(hidden))
}

/** From the bottom to the top: a later one lies above an earlier one. */
const CHAT_QUESTIONS: readonly Row[] = [
  {
    name: 'savingProgress',
    isOpen: ({ chatStore }) => chatStore._chatFileSaveStore.oFileSaveProgress,
    Modal: SavingProgress,
  },
  { name: 'deletedUsers', isOpen: ({ chatStore }) => chatStore.oDeletedUsersModal, Modal: DeletedUsers },
  {
    name: 'unknownFile',
    // The waiting resolver itself marks the dialog as open. Its value isn't used here, since the
    // two handlers give the answer.
    ask({ chatStore }) {
      const { oUnknownFileWarnResolver, acceptUnknownFileWarn, rejectUnknownFileWarn } = chatStore._chatFileSaveStore
      if (!oUnknownFileWarnResolver) return null
      return {
        title: 'modal.unknown_file_download_title',
        description: 'modal.unknown_file_download_desc',
        onConfirm: acceptUnknownFileWarn,
        onCancel: rejectUnknownFileWarn,
      }
    },
  },
  {
    name: 'overwriteFile',
    // The file that would be overwritten opens the dialog and also lends its name to the text.
    ask({ chatStore }) {
      const { oOverwriteFile, acceptOverwriteFile, rejectOverwriteFile } = chatStore._chatFileSaveStore
      if (!oOverwriteFile) return null
      return {
        title: 'modal.overwrite_file_download_title',
        description: 'modal.overwrite_file_download_desc',
        options: { name: oOverwriteFile.name },
        onConfirm: acceptOverwriteFile,
        onCancel: rejectOverwriteFile,
      }
    },
  },
  {
    // Both answers send the message.
    name: 'manyAddressees',
    ask(session) {
      const { oToListWarning, queueOutgoingQmailCreation } = session.communicationStore
      if (!oToListWarning) return null
      return {
        title: 'modal.bcc_participants_warning',
        description: 'modal.bcc_participants_desc',
        // The order matters: the lists have to be changed before the message is queued, or it
        // could be created with the addressees still under To. The promise is returned to the
        // dialog.
        onConfirm: () => {
          hideAddressees(session)
          return queueOutgoingQmailCreation()
        },
        // Sends with the lists as they are. The arrow function keeps whatever the dialog may pass
        // to its handler away from the queueing call.
        onCancel: () => queueOutgoingQmailCreation(),
      }
    },
  },
  {
    name: 'replaceContent',
    // The store holds a callback while somebody waits for an answer. Confirming calls it with true
    // and cancelling with false, so the waiting side hears of a refusal too.
    ask({ editorStore }) {
      const answer = editorStore.oResetWarningCb
      if (!answer) return null
      return {
        title: 'modal.invite_reset_editor_title',
        description: 'modal.invite_reset_editor_desc',
        onConfirm: () => answer(true),
        onCancel: () => answer(false),
      }
    },
  },
  { name: 'quickInvite', isOpen: ({ inviteStore }) => inviteStore?.oShowQuickInviteModal, Modal: QuickInviteModal },
  {
    name: 'quickInviteSent',
    // The invite store may be absent, which counts as closed. This question has no onCancel, as it
    // only reports a success.
    ask({ inviteStore }) {
      const success = inviteStore?.oQuickInviteSuccess
      if (!success) return null
      const title = 'modal.quick_invite_quorl_id_copied'
      // A previous chat picks the variant of the same key that ends in _prev_com.
      return {
        title: success.hasPreviousChat ? `${title}_prev_com` : title,
        onConfirm: inviteStore.closeQuickInviteSuccess,
      }
    },
  },
  {
    name: 'conferences',
    // Without an invite store this is undefined, and the dialog stays closed.
    isOpen: ({ inviteStore }) => inviteStore?.oShowInviteConferenceModal,
    Modal: InviteConferenceModal,
  },
]

/**
 * Whether Modal is set tells the two kinds of row apart, and the type follows that check: after
 * it, `ask` is known to exist. Both store reads happen during this render, which is what makes the
 * row react to them.
 */
const ChatQuestion = observer(function ChatQuestion({ row }: { row: Row }) {
  const session = useSession()
  if (row.Modal) return row.isOpen(session) ? <row.Modal /> : null
  const question = row.ask(session)
  return question && <QuestionModal question={question} />
})

// oxlint-disable-next-line mobx/missing-observer -- each row observes for itself
export const ChatQuestions = () => CHAT_QUESTIONS.map(row => <ChatQuestion key={row.name} row={row} />)
