/*
 * Lists the dialogs that belong to a session as a whole, in an order that decides which lies above
 * which. A row opens when its isOpen finds something truthy in the stores. What it shows comes
 * either from ask, which turns the session into texts and handlers, or from a component that takes
 * no props and gets its stores from context. No open state is kept here: a dialog goes when the
 * stores no longer satisfy isOpen.
 */
import { observer } from 'mobx-react-lite'
import type { ComponentType } from 'react'
import { useRoot, useSession } from 'src/components/contexts'
import { DeviceActionModal } from 'src/components/devices/DeviceActionModal'
import { RemoveDevicePrompt } from 'src/components/devices/RemoveDevicePrompt'
import { QuitDialog } from 'src/components/settings/SettingsMenu/QuitDialog'
import { DeviceAction } from 'src/stores/devices/device-actions'
import type { SessionStore } from 'src/stores/session/session-store'
import { FEATURE_PARTS } from './feature-parts'
import { getRecorder, MediaModalWrapper } from './MediaModalWrapper'
import { PlatformsIcons } from './PlatformsIcons'
import { isPreparingFiles, PreparingFilesModal } from './PreparingFilesModal'
import type { Question } from './QuestionModal'
import { TermsAndPPModalWrapper } from './TermsAndPPModalWrapper'

const CallsList = observer(function CallsList() {
  const { callManagerStore } = useSession()
  const { CallsListModal } = FEATURE_PARTS
  return CallsListModal && <CallsListModal onClose={() => callManagerStore?.closeCallsListModal()} />
})

/**
 * A row's Modal takes no props, so this wrapper supplies the onClose that QuitDialog needs, by
 * lowering the flag on the root store.
 */
const QuitPrompt = observer(function QuitPrompt() {
  const { setQuitPrompt } = useRoot()
  return <QuitDialog onClose={() => setQuitPrompt(false)} />
})

/**
 * isOpen may return whatever it found, a step, a store or an object; its truthiness is what
 * counts. A row with ask can't have a Modal, and Modal itself may be undefined because a feature
 * part can be missing.
 */
type SessionPrompt = { name: string; isOpen(session: SessionStore): unknown } & (
  | { ask(session: SessionStore): Question; Modal?: undefined }
  | { ask?: undefined; Modal?: ComponentType }
)

/** The dialogs that concern a session as a whole, from the bottom to the top: a later one lies above an earlier one. */
export const SESSION_PROMPTS: readonly SessionPrompt[] = [
  {
    name: 'bookmark',
    isOpen: session => session.navigatorsStore?.oEditBookmark,
    Modal: FEATURE_PARTS.NavigatorBookmarkModal,
  },
  {
    name: 'downloadApp',
    // Waits while oUrlComParserStore is set, and comes up once that is gone if oAppModal still
    // holds.
    isOpen: session => session.oAppModal && !session._root.oUrlParserManagerStore.oUrlComParserStore,
    // The handler is taken off the session and called without it, so a method that uses `this` has
    // to be bound. The same goes for the other rows that pass store methods on.
    ask: ({ closeAppModal }) => ({
      title: 'headers.dialogs.download_app',
      onConfirm: closeAppModal,
      Content: PlatformsIcons,
    }),
  },
  {
    name: 'intro',
    // Removing the device goes first: this row stays shut as long as oShouldRemoveDevice is set,
    // and can open when that is lowered.
    isOpen: session => session.oIntroPrompt && !session.oShouldRemoveDevice,
    ask: ({ cancelIntroPrompt, confirmIntroPrompt }) => ({
      title: 'headers.dialogs.intro_prompt',
      description: 'modal.intro_prompt_description',
      onCancel: cancelIntroPrompt,
      onConfirm: confirmIntroPrompt,
    }),
  },
  {
    name: 'news',
    isOpen: session => session.oNewsPrompt && !session.oShouldRemoveDevice,
    ask: ({ resolveNewsPrompt }) => ({
      title: 'headers.dialogs.news_prompt',
      description: 'modal.news_prompt_description',
      onCancel: () => resolveNewsPrompt(false),
      onConfirm: () => resolveNewsPrompt(true),
    }),
  },
  {
    name: 'deleteContact',
    isOpen: session => session.contactBooksManagerStore.oDeleteContactId,
    ask: ({ contactBooksManagerStore: books }) => ({
      description: 'modal.remove_contact',
      onCancel: books.cancelDeleteContactFromAll,
      onConfirm: books.confirmDeleteContactFromAll,
    }),
  },
  {
    name: 'removeDevice',
    isOpen: session => session.oShouldRemoveDevice && session.devicesStore,
    Modal: RemoveDevicePrompt,
  },
  {
    name: 'deviceAction',
    isOpen: ({ devicesStore }) => {
      const step = devicesStore?.oDeviceAction?.type
      return step && step !== DeviceAction.Rename // a new name is entered in the list of devices
    },
    Modal: DeviceActionModal,
  },
  {
    name: 'callerBoard',
    isOpen: session => FEATURE_PARTS.CallsListModal && session.callManagerStore?.oShowCallerBoardModal,
    Modal: CallsList,
  },
  {
    name: 'restoringConnection',
    // A first connection doesn't count: the session must have been registered before and have lost
    // that, while a reindexing step is set.
    isOpen: session =>
      session.communicationStore.oReindexingStep && session.wasRegisteredOnSocket && !session.oRegisteredToSocket,
    ask: () => ({ title: 'content.descriptions.restoring_socket_connection' }),
  },
  {
    name: 'terms',
    // With several sessions only the active one asks, and a running call holds the dialog back. A
    // missing callManagerStore counts as no call, since the negation turns undefined into true.
    isOpen: session => {
      const { cShouldAcceptNewTerms, cShouldAcceptNewPrivacyPolicy } = session.userSettingsStore
      const isActive = session._root.sessionsStore.cActiveSession === session
      return (
        isActive && !session.callManagerStore?.oCalls.size && (cShouldAcceptNewTerms || cShouldAcceptNewPrivacyPolicy)
      )
    },
    Modal: TermsAndPPModalWrapper,
  },
  { name: 'mediaRecorder', isOpen: getRecorder, Modal: MediaModalWrapper },
  { name: 'preparingFiles', isOpen: isPreparingFiles, Modal: PreparingFilesModal },
  {
    name: 'callPreparation',
    isOpen: session => session.callManagerStore?.oPreparingCall,
    ask: ({ callManagerStore: calls }) => ({
      title: 'headers.call_preparation',
      onCancel: calls?.cancelPreparedCall,
      onConfirm: calls?.resolvePreparedCall,
      Content: FEATURE_PARTS.AudioVideoSettings,
    }),
  },
  {
    name: 'reindexingRequest',
    // Steps 1, 2 and 3 open one dialog each, so a move from 1 to 2 swaps this request for the
    // progress below.
    isOpen: session => session.communicationStore.oReindexingStep === 1,
    ask: ({ communicationStore }) => ({
      title: 'content.descriptions.reindexing_request_title',
      description: 'content.descriptions.reindexing_request_desc',
      onCancel: communicationStore.cancelReindexing,
      onConfirm: communicationStore.reindexMessages,
    }),
  },
  {
    name: 'reindexing',
    isOpen: session => session.communicationStore.oReindexingStep === 2,
    ask: () => ({
      title: 'content.descriptions.reindexing_process_title',
      description: 'content.descriptions.reindexing_process_desc',
    }),
  },
  {
    name: 'reindexingSuccess',
    isOpen: session => session.communicationStore.oReindexingStep === 3,
    // The success is dismissed with the same cancelReindexing that declines the request at step 1.
    ask: ({ communicationStore }) => ({
      title: 'content.descriptions.reindexing_success_title',
      description: 'content.descriptions.reindexing_success_desc',
      onConfirm: communicationStore.cancelReindexing,
    }),
  },
  { name: 'quit', isOpen: session => session._root.oQuitPrompt, Modal: QuitPrompt },
]
