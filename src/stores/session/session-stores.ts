import { DevicesStore } from '../devices/devices-store'
import { PanelsStore } from '../panels/panels-store'
import { StatusesStore } from '../statuses-store'
import { UserSettingsStore } from '../settings/user-settings-store'
import type { SessionStore } from './session-store'

type Destroyable = { destroy(): void | Promise<void> }

/**
 * The stores of one signed-in user, each with what the session itself asks of it. Those marked optional belong to
 * features that not every session has.
 */
export interface SessionStores {
  userSettingsStore: UserSettingsStore
  usersStatusesStore: StatusesStore
  comStatusesStore: StatusesStore
  activeDeviceStatusesStore: StatusesStore
  panelsStore: PanelsStore
  contactsStore?: Destroyable & {
    getRemoteContact(profile: object): Promise<unknown>
    initBlocks(): Promise<void>
    getShortContact(id: string): Promise<object | null>
  }
  selectionStore?: Destroyable & { activateContactMode(contact: object): Promise<void> }
  communicationStore?: Destroyable & {
    updateComRequests(userIds: string[]): Promise<void>
    reindexMessages(): Promise<void>
  }
  editorStore?: Destroyable
  contactBooksManagerStore?: Destroyable & { initialize(): Promise<void> }
  callManagerStore?: Destroyable & {
    actualizeActiveCalls(calls: unknown[]): void
    handleMessageRequestIn(payload: object): void
    handleMessageMergedIn(payload: object): void
    oCalls: Map<string, { oParticipants: Iterable<{ connection: { handleTurnCredentialsChanged(): void } }> }>
  }
  dashboardSearch?: Destroyable & { setActiveScope(scope: 'Chats' | 'Directory'): void }
  /** Guests have none. */
  devicesStore?: DevicesStore
  viewerStore?: Destroyable
  navigatorsStore?: Destroyable & {
    initialize(): Promise<void>
    createTab(url: string, isPrivate?: boolean, forceIframe?: boolean): void
  }
  inviteStore?: Destroyable
  dicomBridgeStore?: Destroyable & { addToMessageQueue(key: string, message: object): void }
  jobsManagerStore?: Destroyable & {
    initializeFromDb(): Promise<void>
    connectionsManager: { handleMessageDescIn(payload: object): void; handleMessageIceIn(payload: object): void }
  }
  chatStore?: Destroyable & {
    updateUnreadMessages(): Promise<void>
    getMessages(initial: boolean): Promise<void>
    readonly oUnreadMessages: readonly string[]
  }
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
  {
    field: 'devicesStore',
    make: session => new DevicesStore(session._root, session, session.oAskSyncDevice),
    when: session => !session.isGuest,
  },
  // Last: it watches what the others have to show.
  { field: 'panelsStore', make: session => new PanelsStore(session) },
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
