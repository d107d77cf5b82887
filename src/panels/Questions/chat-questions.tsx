/*
 * Holds what is asked over the dialog panel, from the bottom to the top. While Questions draws, a
 * row's ask looks into the stores of the session and gives back a falsy value for nothing to ask,
 * a Question for ConfirmModal, or a ready element that is drawn as it is. Because Questions is an
 * observer, a store change brings a question up or takes it away; the rows keep no state. The
 * handlers carry the answer back to the stores, and in two rows they also send the message.
 */
import { attempt } from 'src/components/attempt'
import { sendMessage } from 'src/components/chat/send-message'
import { Preview } from 'src/components/chat/Wysiwyg/Preview'
import { LinkModal } from 'src/components/chat/Wysiwyg/LinkModal'
import { DeletedUsersModal } from 'src/components/contacts/DeletedUsersModal/DeletedUsersModal'
import { InviteConferenceModal } from 'src/components/contacts/InviteConferenceModal/InviteConferenceModal'
import { QuickInviteModal } from 'src/components/contacts/QuickInviteModal/QuickInviteModal'
import { PatientList } from 'src/components/chat/PatientList/PatientList'
import { ButtonSelectList } from 'src/components/UI/ButtonSelectList/ButtonSelectList'
import { ProgressBar } from 'src/components/UI/ProgressBar/ProgressBar'
import { PanelId } from 'src/core/base/panel-id'
import { ListType } from 'src/core/records/record-enums'
import { getContactFullName } from 'src/stores/contacts/contact-names'
import { getAddressee } from 'src/stores/selection/participants'
import type { SessionStore } from 'src/stores/session/session-store'
import { getFormQuestion } from './form-question'
import { createNamer } from './name-people'
import type { QuestionRow } from './question'

/** Nobody learns who else gets the message. */
function hideAddressees({ selectionStore }: SessionStore) {
  const { oParticipants, setParticipants } = selectionStore
  // Makes a new Map of copied entries rather than changing those in the store. Ids, order and the
  // other fields stay; only listType becomes Bcc.
  setParticipants(new Map(Array.from(oParticipants, ([id, one]) => [id, { ...one, listType: ListType.Bcc }])))
}

export const CHAT_QUESTIONS: readonly QuestionRow[] = [
  {
    name: 'unknownContacts',
    over: PanelId.Dialog,
    // iframeQidoComStore may be missing; the optional chaining then yields undefined, and nothing
    // is asked.
    ask({ _root: { iframeQidoComStore: search } }, t) {
      return (
        search?.cHasPendingUnknownContacts && {
          warning: true,
          title: t('flash.errors.tabrix_unknown_contacts'),
          description: [...search.oPendingTabrixUnknownContacts.keys()].join(', '),
          onCancel: search.rejectTabrixUnknownContacts,
          onConfirm: search.acceptTabrixUnknownContacts,
        }
      )
    },
  },
  {
    name: 'otherAccounts',
    over: PanelId.Dialog,
    // The names of all the accounts end up in one line: ['a', 'b'] and ['c'] become 'a; b; c'.
    ask({ _root: { iframeQidoComStore: search }, userSettingsStore }, t) {
      const others = search?.oOtherAccounts ?? []
      if (!others.length) return null
      const contacts = others.map(({ contact }) => contact)
      return {
        warning: true,
        title: t('modal.write_to', { name: createNamer(contacts, t, userSettingsStore.oLastNameIsFirst)(contacts) }),
        description: t('modal.other_account_desc', { names: others.flatMap(({ names }) => names).join('; ') }),
        // search can't be missing here: without it others is empty and ask has already returned.
        onConfirm: () => search!.answerOtherAccounts(true),
        onCancel: () => search!.answerOtherAccounts(false),
      }
    },
  },
  {
    name: 'savingProgress',
    over: PanelId.Dialog,
    // A progress has no handlers here, so it stays until the store drops oFileSaveProgress.
    ask({ chatStore }) {
      const progress = chatStore._chatFileSaveStore.oFileSaveProgress
      return progress && { title: progress.name, children: <ProgressBar progress={progress.percentage} /> }
    },
  },
  {
    name: 'writingProgress',
    over: PanelId.Dialog,
    ask({ editorStore }) {
      const written = editorStore._editorFilesStore.oFileWriteProgress
      return written && { title: written.name, children: <ProgressBar progress={written.progress} /> }
    },
  },
  {
    name: 'readingImages',
    over: PanelId.Dialog,
    // Tests for null and not for truthiness, because a reading that has just begun has progress 0
    // and must be shown. The fraction is rounded down: 0.426 becomes 42, and 100 appears only when
    // 1 is reached.
    ask: ({ editorStore: { _editorDicomStore: dicom } }, t) =>
      dicom.oProgress !== null && {
        title: t('modal.reading_images_title'),
        children: <ProgressBar progress={Math.floor(dicom.oProgress * 100)} />,
        onCancel: dicom.cancel,
        hideSubmitButton: true,
        nonClickableOverlay: true, // a press beside it would end what takes long
      },
  },
  {
    name: 'choosePatient',
    over: PanelId.Dialog,
    ask({ editorStore: { _editorDicomStore: dicom } }, t) {
      const question = dicom.oPatientQuestion
      return (
        question && {
          title: t('modal.choose_patient_title'),
          children: <PatientList question={question} />,
          hideSubmitButton: true,
          // Closing the list without a choice answers null; a choice is left to PatientList, which
          // gets the question itself.
          onCancel: () => question.answer(null),
        }
      )
    },
  },
  {
    name: 'deletedUsers',
    over: PanelId.Dialog,
    ask: ({ chatStore: { oDeletedUsersModal: contacts, closeDeletedUsersModal } }) =>
      contacts && <DeletedUsersModal contacts={contacts} onConfirm={closeDeletedUsersModal} />,
  },
  {
    name: 'unknownFile',
    over: PanelId.Dialog,
    // The resolver only shows here that a question is open; the answers go through the two store
    // methods.
    ask({ chatStore }, t) {
      const { oUnknownFileWarnResolver, acceptUnknownFileWarn, rejectUnknownFileWarn } = chatStore._chatFileSaveStore
      return (
        oUnknownFileWarnResolver && {
          title: t('modal.unknown_file_download_title'),
          description: t('modal.unknown_file_download_desc'),
          onConfirm: acceptUnknownFileWarn,
          onCancel: rejectUnknownFileWarn,
        }
      )
    },
  },
  {
    name: 'overwriteFile',
    over: PanelId.Dialog,
    ask({ chatStore }, t) {
      const { oOverwriteFile: file, acceptOverwriteFile, rejectOverwriteFile } = chatStore._chatFileSaveStore
      return (
        file && {
          title: t('modal.overwrite_file_download_title', { name: file.name }),
          description: t('modal.overwrite_file_download_desc', { name: file.name }),
          onConfirm: acceptOverwriteFile,
          onCancel: rejectOverwriteFile,
        }
      )
    },
  },
  {
    name: 'otherAddressees',
    over: PanelId.Dialog,
    // Sets whom the message would go to now beside the people the draft was begun for. In self
    // mode, with the user's own data at hand, the only addressee is the user. If the draft was
    // begun for nobody, a note replaces the sentence that names the former people.
    ask(session, t) {
      const { cFormattedUserData: own, draftAddressees: draft, selectionStore, userSettingsStore } = session
      if (!draft?.oIsAsked) return null
      const chosen =
        selectionStore.oSelfMode && own ? [own] : [...selectionStore.oParticipants.values()].map(getAddressee)
      const before = draft.oBegunFor.people.map(getAddressee)
      const name = createNamer([...chosen, ...before], t, userSettingsStore.oLastNameIsFirst)
      return {
        title: t('modal.other_addressees_title', { name: name(chosen) }),
        description: before.length
          ? t('modal.other_addressees_desc', { name: name(before) })
          : t('modal.other_addressees_note'),
        // Settles the draft's question before sending. The result of sendMessage is returned so
        // that attempt, which QuestionModal puts around the handler, gets it.
        onConfirm: () => {
          draft.answer(true)
          return sendMessage(session)
        },
        onCancel: () => draft.answer(false),
      }
    },
  },
  {
    name: 'manyAddressees',
    over: PanelId.Dialog,
    ask(session, t) {
      const { oToListWarning, setToListWarning } = session.communicationStore
      const options = [
        { value: true, label: t('buttons.hide_names_and_send'), icon: 'mailBcc' as const },
        { value: false, label: t('buttons.send_with_names'), icon: 'mailTo' as const },
      ]
      // The choice comes from a child and not from onConfirm, so QuestionModal doesn't wrap it; it
      // is put into attempt by hand below.
      const answer = (isHidden: boolean) => {
        // Must come before sending, or the message would go out with the list types as they were.
        if (isHidden) hideAddressees(session)
        return sendMessage(session)
      }
      return (
        oToListWarning && {
          title: t('modal.bcc_participants_warning'),
          children: <ButtonSelectList options={options} onChange={isHidden => attempt(() => answer(isHidden))()} />,
          hideSubmitButton: true,
          onCancel: () => setToListWarning(false),
        }
      )
    },
  },
  {
    name: 'replaceContent',
    over: PanelId.Dialog,
    // The stored callback is both the sign that something is asked and the way to answer.
    ask: ({ editorStore: { oResetWarningCb: answer } }, t) =>
      answer && {
        title: t('modal.invite_reset_editor_title'),
        description: t('modal.invite_reset_editor_desc'),
        onConfirm: () => answer(true),
        onCancel: () => answer(false),
      },
  },
  {
    name: 'clearMessage',
    over: PanelId.Dialog,
    ask: (session, t) => {
      const { _editorUiStore, clear } = session.editorStore
      const { oShowDeleteWarning, setShowDeleteWarning } = _editorUiStore
      return (
        oShowDeleteWarning && {
          warning: true,
          description: t('headers.content.clear_message'),
          // The flag is lowered first, so the dialog closes without waiting for clear, whose
          // result is returned for attempt.
          onConfirm: () => {
            setShowDeleteWarning(false)
            return clear()
          },
          onCancel: () => setShowDeleteWarning(false),
        }
      )
    },
  },
  {
    name: 'preview',
    over: PanelId.Dialog,
    ask: ({ editorStore: { _editorUiStore: ui } }, t) =>
      ui.oPreview && {
        title: t('buttons.preview'),
        fullWidth: true,
        children: <Preview page={ui.oPreview} />,
        onConfirm: ui.closePreview,
      },
  },
  {
    name: 'link',
    over: PanelId.Dialog,
    ask: ({ editorStore: { _editorLinksStore: links } }) =>
      links.oShowLinkModal && <LinkModal asked={links.oShowLinkModal} />,
  },
  {
    name: 'insertion',
    over: PanelId.Dialog,
    // A question with forms wants one of them or null as its answer and is built by
    // getFormQuestion; without forms it is a plain yes or no.
    ask({ editorStore: { _editorFilesStore: files } }, t) {
      const question = files.questions.oQuestion
      if (!question) return null
      if (question.forms) return getFormQuestion(question, t)
      return {
        title: t('content.descriptions.should_create_preview'),
        onConfirm: () => question.answer(true),
        onCancel: () => question.answer(false),
      }
    },
  },
  {
    name: 'unsavedRecording',
    over: PanelId.Dialog,
    ask({ editorStore: { _editorFilesStore: files } }, t) {
      // Takes the first unsaved recording only, so several are asked about one after another as
      // the answered ones leave the list. An empty list gives undefined and no question.
      const [question] = files.questions.oUnsaved
      return (
        question && {
          title: t('flash.errors.file_not_saved', { name: question.name }),
          comesByItself: true,
          nonClickableOverlay: true,
          submitKeys: false, // one press of a key too many, and it would be gone
          submitIcon: 'refresh',
          cancelText: t('buttons.delete'),
          onConfirm: () => question.answer(true),
          // Cancel carries the delete label here: false gives the recording up.
          onCancel: () => question.answer(false),
        }
      )
    },
  },
  {
    name: 'quickInvite',
    over: PanelId.Dialog,
    ask: ({ inviteStore }) => inviteStore.oShowQuickInviteModal && <QuickInviteModal />,
  },
  {
    name: 'quickInviteSent',
    over: PanelId.Dialog,
    ask({ inviteStore }, t) {
      const success = inviteStore.oQuickInviteSuccess
      // With a previous chat the key becomes 'modal.quick_invite_quorl_id_copied_prev_com';
      // otherwise it is used as it stands.
      const title = 'modal.quick_invite_quorl_id_copied'
      return (
        success && {
          title: t(success.hasPreviousChat ? `${title}_prev_com` : title),
          onConfirm: inviteStore.closeQuickInviteSuccess,
        }
      )
    },
  },
  {
    name: 'writeToInviter',
    over: PanelId.Dialog,
    // The invitation hangs on the root and not on the session, so only the session it names asks.
    // Without an invitation asked is undefined, which differs from the session too, and that is
    // why the handlers may use invitation!.
    ask(session, t) {
      const invitation = session._root.oUrlParserManagerStore.oUrlComParserStore
      const asked = invitation?.oAskedChat
      if (asked?.session !== session) return null
      return {
        title: t('modal.write_to', { name: getContactFullName(asked.contact) }),
        description: t('modal.write_to_inviter'),
        comesByItself: true, // the link may have been pressed elsewhere
        onConfirm: () => invitation!.answerChat(true),
        onCancel: () => invitation!.answerChat(false),
      }
    },
  },
  {
    name: 'callInviter',
    over: PanelId.Dialog,
    // Asks under the same condition as 'writeToInviter'. Enter and Escape must not answer it,
    // since confirming rings the contact; the test of Questions holds that.
    ask(session, t) {
      const invitation = session._root.oUrlParserManagerStore.oUrlComParserStore
      const asked = invitation?.oAskedCall
      if (asked?.session !== session) return null
      return {
        title: t('modal.call_inviter', { name: getContactFullName(asked.contact) }),
        comesByItself: true, // the link may have been pressed elsewhere
        onConfirm: () => invitation!.answerCall(true),
        onCancel: () => invitation!.answerCall(false),
      }
    },
  },
  {
    name: 'conferences',
    over: PanelId.Dialog,
    ask: ({ inviteStore }) => inviteStore.oShowInviteConferenceModal && <InviteConferenceModal />,
  },
]
