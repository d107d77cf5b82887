import { ChatStore } from '../chat/chat-store'
import { CommunicationStore } from '../communication/communication-store'
import { ContactBooksManager } from '../contact-books/contact-books-manager'
import { ContactsStore } from '../contacts/contacts-store'
import { DevicesStore } from '../devices/devices-store'
import { DicomBridgeStore } from '../dicom-bridge/dicom-bridge-store'
import { EditorStore } from '../editor/editor-store'
import { JobsManagerStore } from '../jobs/jobs-manager-store'
import { PanelsStore } from '../panels/panels-store'
import { SearchManager } from '../search/search-manager'
import { SearchModeType } from '../search/search-mode'
import { SelectionStore } from '../selection/selection-store'
import { UserSettingsStore } from '../settings/user-settings-store'
import { StatusesStore } from '../statuses-store'
import { ConnectionsManager } from '../transfer/connections-manager'
import type { SourceViewer } from '../viewer/viewer-source'
import { ViewerStore } from '../viewer/viewer-store'
import type { SessionStore } from './session-store'

type Destroyable = { destroy(): void | Promise<void> }

export type QuickInvite = { firstName: string; lastName: string; email: string; personalNotes: string }

/** Invitations, as the dialogs of the chat panel show them. */
type InviteDialogs = {
  readonly oShowQuickInviteModal: boolean
  readonly oShowInviteConferenceModal: boolean
  readonly oQuickInviteSuccess: { hasPreviousChat: boolean } | null
  openInviteConference(): unknown
  closeInviteConference(): void
  openQuickInvite(): unknown
  closeQuickInvite(): void
  /** False while the dialog stays open. */
  sendQuickInvite(invite: QuickInvite): Promise<boolean>
  closeQuickInviteSuccess(): void
}

/**
 * The stores of one signed-in user. Those marked optional belong to features that not every session has, or that are
 * described only by what the app asks of them so far.
 */
export interface SessionStores {
  userSettingsStore: UserSettingsStore
  usersStatusesStore: StatusesStore
  comStatusesStore: StatusesStore
  activeDeviceStatusesStore: StatusesStore
  panelsStore: PanelsStore
  contactsStore: ContactsStore
  selectionStore: SelectionStore
  communicationStore: CommunicationStore
  editorStore: EditorStore
  contactBooksManagerStore: ContactBooksManager
  dashboardSearch: SearchManager
  jobsManagerStore: JobsManagerStore
  chatStore: ChatStore
  /** Guests have none. */
  devicesStore?: DevicesStore
  callManagerStore?: Destroyable & {
    actualizeActiveCalls(calls: unknown[]): void
    handleMessageRequestIn(payload: object): void
    handleMessageMergedIn(payload: object): void
    oCalls: Map<string, { oParticipants: Iterable<{ connection: { handleTurnCredentialsChanged(): void } }> }>
    readonly oMakingCall: boolean
    makeCall(withVideo: boolean, inviter?: string): Promise<void>
    readonly oShowCallerBoardModal: boolean
    closeCallsListModal(): void
    readonly oPreparingCall: object | null
    cancelPreparedCall(): void
    resolvePreparedCall(): unknown
  }
  /** Opens files once the viewer's own part of the app is there. */
  viewerStore: ViewerStore & Partial<SourceViewer>
  navigatorsStore?: Destroyable & {
    initialize(): Promise<void>
    createTab(url: string, isPrivate?: boolean, forceIframe?: boolean): void
    readonly oEditBookmark: object | null
  }
  inviteStore?: Destroyable & InviteDialogs
  urlGeneratorStore?: Destroyable & {
    createVideoConferenceLink(): Promise<unknown>
    createAudioConferenceLink(): Promise<unknown>
  }
  dicomBridgeStore?: DicomBridgeStore & { addToMessageQueue?(key: string, message: object): void }
}

type Entry = {
  [K in keyof SessionStores]-?: {
    field: K
    make(session: SessionStore): NonNullable<SessionStores[K]>
    when?(session: SessionStore): boolean
  }
}[keyof SessionStores]

/** In the order in which they are built: later ones read earlier ones. */
export const SESSION_STORES: Entry[] = [
  { field: 'userSettingsStore', make: session => new UserSettingsStore(session) },
  {
    field: 'usersStatusesStore',
    make: s => new StatusesStore('UsersStatuses', s.handleSubscribeUserStatus, s.handleUnsubscribeUserStatus),
  },
  {
    field: 'comStatusesStore',
    make: s => new StatusesStore('ComStatuses', s.handleSubscribeComStatus, s.handleUnsubscribeComStatus),
  },
  {
    field: 'activeDeviceStatusesStore',
    make: s =>
      new StatusesStore(
        'ActiveDeviceStatuses',
        s.handleSubscribeActiveDeviceStatus,
        s.handleUnsubscribeActiveDeviceStatus,
      ),
  },
  { field: 'contactsStore', make: session => new ContactsStore(session._root, session) },
  { field: 'selectionStore', make: session => new SelectionStore(session._root, session) },
  { field: 'communicationStore', make: session => new CommunicationStore(session._root, session) },
  { field: 'editorStore', make: session => new EditorStore(session._root, session) },
  { field: 'contactBooksManagerStore', make: session => new ContactBooksManager(session) },
  {
    field: 'dashboardSearch',
    make: session => {
      const type = session.isGuest ? SearchModeType.DashboardGuest : SearchModeType.DashboardUser
      return new SearchManager({ type, session }, session._root)
    },
  },
  {
    field: 'devicesStore',
    make: session => new DevicesStore(session._root, session, session.oAskSyncDevice),
    when: session => !session.isGuest,
  },
  { field: 'viewerStore', make: session => new ViewerStore(session._root, session) },
  {
    field: 'dicomBridgeStore',
    make: session => new DicomBridgeStore(session._root, session),
    when: () => DicomBridgeStore.isSupported(),
  },
  {
    field: 'jobsManagerStore',
    make: session => new JobsManagerStore(session, new ConnectionsManager(session)),
  },
  // These two watch what the others have to show.
  { field: 'panelsStore', make: session => new PanelsStore(session) },
  { field: 'chatStore', make: session => new ChatStore(session._root, session) },
]

/** The order in which a session lets go of what it holds. */
export const DESTROY_ORDER = [
  'contactsStore',
  'userSettingsStore',
  'dashboardSearch',
  'oCompanyAdmin',
  'communicationStore',
  'contactBooksManagerStore',
  'inviteStore',
  'devicesStore',
  'chatStore',
  'editorStore',
  'viewerStore',
  'selectionStore',
  'usersStatusesStore',
  'comStatusesStore',
  'activeDeviceStatusesStore',
  'callManagerStore',
  'jobsManagerStore',
  'panelsStore',
  'navigatorsStore',
  'dicomBridgeStore',
] as const satisfies (keyof SessionStores | 'oCompanyAdmin')[]
