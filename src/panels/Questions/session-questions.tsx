/*
 * Turns the present state of a session's stores into the dialogs that concern the session as a
 * whole. The rows keep no state: each ask reads the stores it is given and returns texts with
 * answers, an element or something falsy. For a row with waitsForCalls, findQuestion does not even
 * run ask while the root's sessionsCallsStore lists a call. Several rows can ask at the same time,
 * so those that would get in each other's way check for it themselves, as the intro and the news
 * do for a device that has to be removed.
 */
import { NavigatorBookmarkModal } from 'src/components/web-apps/NavigatorBookmarkModal'
import { CallFeedbackModal, CallsListModal, MergeQuestion } from 'src/components/calls/late-parts'
import { SessionContext } from 'src/components/contexts'
import { DeviceActionModal } from 'src/components/devices/DeviceActionModal'
import { RemoveDevicePrompt } from 'src/components/devices/RemoveDevicePrompt'
import { AudioVideoSettings } from 'src/components/media/late-parts'
import { QuitDialog } from 'src/components/settings/SettingsMenu/QuitDialog'
import { Loader } from 'src/components/UI/Loader/Loader'
import { PanelId } from 'src/core/base/panel-id'
import { DeviceAction } from 'src/stores/devices/device-actions'
import { getRecorder, MediaModalWrapper } from '../Private/MediaModalWrapper'
import { PlatformsIcons } from '../Private/PlatformsIcons'
import { TermsAndPPModalWrapper } from '../Private/TermsAndPPModalWrapper'
import type { QuestionRow } from './question'
import styles from './Questions.module.css'

/** What concerns a session as a whole. */
export const SESSION_QUESTIONS: readonly QuestionRow[] = [
  {
    name: 'bookmark',
    ask: ({ navigatorsStore }) => navigatorsStore.oEditBookmark && <NavigatorBookmarkModal />,
  },
  {
    name: 'downloadApp',
    waitsForCalls: true,
    // Nothing is offered while the root holds a oUrlComParserStore, even if oAppModal is set. The
    // answers here and in many rows below are handed over detached from their store, so those
    // methods have to work without being called on it.
    ask: ({ oAppModal, closeAppModal, _root }, t) =>
      oAppModal &&
      !_root.oUrlParserManagerStore.oUrlComParserStore && {
        title: t('headers.dialogs.download_app'),
        description: t('modal.download_app_description'),
        onConfirm: closeAppModal,
        children: <PlatformsIcons />,
      },
  },
  {
    name: 'intro',
    waitsForCalls: true,
    // While a device has to be removed this stays back, and it can come once oShouldRemoveDevice
    // is unset, as oIntroPrompt is left untouched here.
    ask: ({ oIntroPrompt, oShouldRemoveDevice, cancelIntroPrompt, confirmIntroPrompt }, t) =>
      oIntroPrompt &&
      !oShouldRemoveDevice && {
        title: t('headers.dialogs.intro_prompt'),
        description: t('modal.intro_prompt_description'),
        onCancel: cancelIntroPrompt,
        onConfirm: confirmIntroPrompt,
      },
  },
  {
    name: 'news',
    waitsForCalls: true,
    ask: ({ oNewsPrompt, oShouldRemoveDevice, resolveNewsPrompt }, t) =>
      oNewsPrompt &&
      !oShouldRemoveDevice && {
        title: t('headers.dialogs.news_prompt'),
        description: t('modal.news_prompt_description'),
        // Both ways out settle the same prompt, and only the argument tells them apart.
        onCancel: () => resolveNewsPrompt(false),
        onConfirm: () => resolveNewsPrompt(true),
      },
  },
  {
    name: 'deleteContact',
    // The ID is also the switch: null means that no contact is about to be deleted.
    ask: ({ contactBooksManagerStore: books }, t) =>
      books.oDeleteContactId && {
        description: t('modal.remove_contact'),
        onCancel: books.cancelDeleteContactFromAll,
        onConfirm: books.confirmDeleteContactFromAll,
      },
  },
  {
    name: 'removeDevice',
    // Both are needed: a session without a devicesStore is not asked, whatever the flag says.
    ask: ({ oShouldRemoveDevice, devicesStore }) => oShouldRemoveDevice && devicesStore && <RemoveDevicePrompt />,
  },
  {
    name: 'deviceAction',
    ask({ devicesStore }) {
      // RemoveWarning, for example, opens the modal, while Rename, a missing action and a missing
      // store do not.
      const step = devicesStore?.oDeviceAction?.type
      return step && step !== DeviceAction.Rename && <DeviceActionModal /> // a new name is entered in the list of devices
    },
  },
  {
    name: 'callFeedback',
    waitsForCalls: true,
    ask: ({ _root }) => {
      const finished = _root.sessionsCallsStore?.cCallFeedback
      // The end time as the key gives the feedback on another call a fresh modal, without what was
      // entered for the one before.
      return finished && <CallFeedbackModal key={finished.feedback.endTime} manager={finished.dispatcherStore} />
    },
  },
  {
    name: 'restoringConnection',
    waitsForCalls: true,
    // Only a connection that was there once and is gone now counts, so the first connecting is not
    // announced. At step 2 this stands together with the reindexing notice. It offers no answers
    // and depends on the state alone.
    ask: ({ communicationStore, wasRegisteredOnSocket, oRegisteredToSocket }, t) =>
      communicationStore.oReindexingStep &&
      wasRegisteredOnSocket &&
      !oRegisteredToSocket && { title: t('content.descriptions.restoring_socket_connection') },
  },
  {
    name: 'terms',
    waitsForCalls: true,
    ask: session => {
      const { cShouldAcceptNewTerms, cShouldAcceptNewPrivacyPolicy } = session.userSettingsStore
      // Compared by identity: of several sessions in one window, each with its own settings, only
      // the active one asks for consent.
      const isActive = session._root.sessionsStore.cActiveSession === session
      return isActive && (cShouldAcceptNewTerms || cShouldAcceptNewPrivacyPolicy) && <TermsAndPPModalWrapper />
    },
  },
  { name: 'mediaRecorder', ask: session => getRecorder(session) && <MediaModalWrapper /> },
  {
    name: 'preparingFiles',
    // Both flags are needed: a message with showLoader but without showInfo opens no dialog.
    ask: ({ communicationStore: { oSendingMessage: sending } }, t) =>
      sending?.showLoader &&
      sending.showInfo && {
        title: t('content.descriptions.files_preparing'),
        children: <Loader transparent className={styles.loader} />,
      },
  },
  {
    name: 'reindexingRequest',
    waitsForCalls: true,
    // This row and the next two exclude each other, as each takes one value of oReindexingStep: 1
    // asks whether to begin, 2 tells of the work and 3 of its end.
    ask: ({ communicationStore }, t) =>
      communicationStore.oReindexingStep === 1 && {
        title: t('content.descriptions.reindexing_request_title'),
        description: t('content.descriptions.reindexing_request_desc'),
        onCancel: communicationStore.cancelReindexing,
        onConfirm: communicationStore.reindexMessages,
      },
  },
  {
    name: 'reindexing',
    waitsForCalls: true,
    // Neither answer is given, since at this step there is nothing to decide.
    ask: ({ communicationStore }, t) =>
      communicationStore.oReindexingStep === 2 && {
        title: t('content.descriptions.reindexing_process_title'),
        description: t('content.descriptions.reindexing_process_desc'),
      },
  },
  {
    name: 'reindexingSuccess',
    waitsForCalls: true,
    // Confirming ends in the same method as declining at step 1.
    ask: ({ communicationStore }, t) =>
      communicationStore.oReindexingStep === 3 && {
        title: t('content.descriptions.reindexing_success_title'),
        description: t('content.descriptions.reindexing_success_desc'),
        onConfirm: communicationStore.cancelReindexing,
      },
  },
  {
    // Whatever else is open, whoever is called can answer.
    name: 'callerBoard',
    ask: ({ callManagerStore: { oShowCallerBoardModal, closeCallsListModal } }) =>
      oShowCallerBoardModal && <CallsListModal onClose={closeCallsListModal} />,
  },
  {
    name: 'mergeOfWaitingCall',
    ask({ panelsStore, _root }) {
      // Of all who are signed in here. The call that runs asks in its own panel, while that is in sight.
      const calls = _root.sessionsCallsStore?.cCalls ?? []
      // Calls that are not active are always kept, the active one only while its panel is out of
      // sight. With one active and one waiting call and the panel in sight, just the waiting one
      // is left.
      const others = calls.filter(({ cIsActive }) => !cIsActive || !panelsStore.isInSight(PanelId.ActiveCall))
      // If several participants ask, only the first one found gets a question. The key by userId
      // makes the next one start with a new MergeQuestion.
      const asker = others.flatMap(call => call.oParticipants).find(({ oMergeRequestedCall }) => oMergeRequestedCall)
      return asker && <MergeQuestion key={asker.userId} participant={asker} />
    },
  },
  {
    name: 'callPreparation',
    ask({ _root }, t) {
      // It may be a call of somebody else who is signed in here.
      const calls = _root.sessionsCallsStore?.cPreparing
      // The settings are wrapped in the session that prepares the call, because that may differ
      // from the session whose row this is. Without the wrapper they would work on the surrounding
      // one.
      return (
        calls && {
          title: t('headers.call_preparation'),
          boxClassName: styles.devices,
          onCancel: calls.cancelPreparedCall,
          onConfirm: calls.resolvePreparedCall,
          children: (
            <SessionContext value={calls._session}>
              <AudioVideoSettings />
            </SessionContext>
          ),
        }
      )
    },
  },
  { name: 'quit', ask: ({ _root }) => _root.oQuitPrompt && <QuitDialog onClose={() => _root.setQuitPrompt(false)} /> },
]
