/*
 * Holds one table with a row for each store of a session, and makes the stores from it. The rows
 * stand in the order of construction: `makeSessionStores` walks them from top to bottom and puts a
 * store on the session before the next row's `make` gets that session. The `end` numbers give a
 * second order, independent of the first, which `END_ORDER` offers to whoever ends the stores. So
 * a new store needs a field in the interface, a row below the stores that it reads, and an `end`
 * number of its own.
 */
import { CallsManager } from '../calls/calls-manager'
import { ChatStore } from '../chat/chat-store'
import { CommunicationStore } from '../communication/communication-store'
import { ContactBooksManager } from '../contact-books/contact-books-manager'
import { ContactsStore } from '../contacts/contacts-store'
import { DevicesStore } from '../devices/devices-store'
import { DicomBridgeStore } from '../dicom-bridge/dicom-bridge-store'
import { EditorStore } from '../editor/editor-store'
import { InviteStore } from '../invitations/invite-store'
import { UrlGeneratorStore } from '../invitations/url-generator-store'
import { JobsManagerStore } from '../jobs/jobs-manager-store'
import { NavigatorsStore } from '../web-apps/navigators-store'
import { PanelsStore } from '../panels/panels-store'
import { SearchManager } from '../search/search-manager'
import { SearchModeType } from '../search/search-mode'
import { DraftAddressees } from '../selection/draft-addressees'
import { SelectionStore } from '../selection/selection-store'
import { UserSettingsStore } from '../settings/user-settings-store'
import { StatusesStore } from '../statuses-store'
import { ConnectionsManager } from '../transfer/connections-manager'
import { ViewerStore } from '../viewer/viewer-store'
import type { SessionStore } from './session-store'

/**
 * The stores of one signed-in user, all made at sign-in. What is heavy in them is fetched when it is used: see
 * `ViewerStore`.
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
  draftAddressees?: DraftAddressees
  contactBooksManagerStore: ContactBooksManager
  dashboardSearch: SearchManager
  jobsManagerStore: JobsManagerStore
  chatStore: ChatStore
  callManagerStore: CallsManager
  /** Guests have none. */
  devicesStore?: DevicesStore
  viewerStore: ViewerStore
  navigatorsStore: NavigatorsStore
  urlGeneratorStore: UrlGeneratorStore
  inviteStore: InviteStore
  /** Only where other medical software runs beside the app. */
  dicomBridgeStore?: DicomBridgeStore
}

/**
 * A row without `when` makes its store for users and guests alike.
 */
type Row<Store> = {
  /** When the session ends, the stores end in this order. */
  end: number
  make(session: SessionStore): Store
  when?(session: SessionStore): boolean
}

/**
 * `-?` takes the optional mark away, so that the compiler asks for a row also for fields such as
 * `devicesStore?`, and `NonNullable` keeps `make` from returning undefined. `oCompanyAdmin` has
 * nothing but an `end`: it takes its place in the order of ending, and the loop below passes over
 * it.
 */
type Table = {
  [Field in keyof SessionStores]-?: Row<NonNullable<SessionStores[Field]>>
} & Record<'oCompanyAdmin', { end: number }>

/** In the order in which they are made: later ones read earlier ones. */
const SESSION_STORES: Table = {
  userSettingsStore: { end: 2, make: session => new UserSettingsStore(session) },
  usersStatusesStore: {
    end: 13,
    make: s => new StatusesStore('UsersStatuses', s.handleSubscribeUserStatus, s.handleUnsubscribeUserStatus),
  },
  comStatusesStore: {
    end: 14,
    make: s => new StatusesStore('ComStatuses', s.handleSubscribeComStatus, s.handleUnsubscribeComStatus),
  },
  activeDeviceStatusesStore: {
    end: 15,
    make: s =>
      new StatusesStore(
        'ActiveDeviceStatuses',
        s.handleSubscribeActiveDeviceStatus,
        s.handleUnsubscribeActiveDeviceStatus,
      ),
  },
  contactsStore: { end: 1, make: session => new ContactsStore(session._root, session) },
  selectionStore: { end: 12, make: session => new SelectionStore(session._root, session) },
  communicationStore: { end: 5, make: session => new CommunicationStore(session._root, session) },
  editorStore: { end: 10, make: session => new EditorStore(session._root, session) },
  contactBooksManagerStore: { end: 6, make: session => new ContactBooksManager(session) },
  dashboardSearch: {
    end: 3,
    // The kind of search is chosen once, when the session starts, from `isGuest`.
    make(session) {
      const type = session.isGuest ? SearchModeType.DashboardGuest : SearchModeType.DashboardUser
      return new SearchManager({ type, session }, session._root)
    },
  },
  devicesStore: {
    end: 8,
    make: session => new DevicesStore(session._root, session, session.oAskSyncDevice),
    // For a guest the field stays unset, which is why `SocketRegistration` reads it with `?.`.
    when: session => !session.isGuest,
  },
  viewerStore: { end: 11, make: session => new ViewerStore(session._root, session) },
  navigatorsStore: { end: 19, make: session => new NavigatorsStore(session._root, session) },
  dicomBridgeStore: {
    end: 20,
    make: session => new DicomBridgeStore(session._root, session),
    when: () => DicomBridgeStore.isSupported(),
  },
  jobsManagerStore: { end: 17, make: session => new JobsManagerStore(session, new ConnectionsManager(session)) },
  callManagerStore: { end: 16, make: session => new CallsManager(session) },
  // These watch what the others have to show.
  panelsStore: { end: 18, make: session => new PanelsStore(session) },
  chatStore: { end: 9, make: session => new ChatStore(session._root, session) },
  draftAddressees: { end: 22, make: session => new DraftAddressees(session) },

  urlGeneratorStore: { end: 21, make: session => new UrlGeneratorStore(session._root, session) },
  inviteStore: { end: 7, make: session => new InviteStore(session) },
  /** Made when the user's profile names a company. */
  oCompanyAdmin: { end: 4 },
}

/**
 * `Object.keys` gives names that are not integers in the order in which they were written. The
 * order of construction rests on that, so moving a row in the table changes it.
 */
const FIELDS = Object.keys(SESSION_STORES) as (keyof Table)[]

/**
 * `sort` works in place, hence the copy: without it `FIELDS` would take the order of ending, and
 * the stores would be made in it too. The result begins with `contactsStore` (1),
 * `userSettingsStore` (2), `dashboardSearch` (3) and `oCompanyAdmin` (4), and ends with
 * `draftAddressees` (22).
 */
export const END_ORDER = [...FIELDS].sort((a, b) => SESSION_STORES[a].end - SESSION_STORES[b].end)

/** Each one finds the earlier ones in the session. */
export function makeSessionStores(session: SessionStore) {
  for (const field of FIELDS) {
    // `Partial`, because the row of `oCompanyAdmin` has no `make`.
    const row: Partial<Row<unknown>> = SESSION_STORES[field]
    // Assigned inside the loop, not gathered and assigned at the end, since the next `make` may
    // read this store from the session. If a `make` throws, the loop stops, and the stores made so
    // far are already on the session.
    if (row.make && (!row.when || row.when(session))) Object.assign(session, { [field]: row.make(session) })
  }
}
