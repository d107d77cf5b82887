/*
 * Ties each debug section to the component that shows it and to the store methods behind its
 * buttons. Frame takes View from here, Head takes the other two and draws a button only where
 * there is a function. The record is keyed by the whole enum, so a new section doesn't compile
 * until it has an entry. The metrics view is imported dynamically, the others come with this
 * module.
 */
import type { ComponentType } from 'react'
import { DebugSection } from 'src/core/base/debug'
import type { DebugStore } from 'src/stores/debug/debug-store'
import { GridGenerator } from './GridGenerator'
import { fetched } from '../UI/fetched'
import { ActiveCallStateModule } from './ActiveCallStateModule/ActiveCallStateModule'
import { PrivateDatabase, PublicDatabase } from './DatabaseRenderer'
import { FilesStorageModule } from './FilesStorageModule'
import { JobsStateModule } from './JobsStateModule/JobsStateModule'
import {
  ApiRequestsModule,
  DebugMessagesModule,
  MediaStreamsModule,
  ObjectUrlsModule,
  SocketMessagesModule,
  SqlStatementsModule,
} from './LogModules'
import { AppStateModule, SocketServerStateModule, VariablesStateModule } from './StateModules'

type SectionView = {
  /**
   * Gets no props; Frame mounts it anew whenever the state id changes, which is how Refresh
   * reaches it.
   */
  View: ComponentType
  /**
   * Asynchronous, so Head runs it through attempt.
   */
  takeSnapshot?: (store: DebugStore) => Promise<void>
  /**
   * Returns nothing to wait for; Head calls it directly.
   */
  clean?: (store: DebugStore) => void
}

/** What each section shows, and what its buttons do. */
export const SECTION_VIEWS: Readonly<Record<DebugSection, SectionView>> = {
  [DebugSection.VariablesState]: { View: VariablesStateModule },
  [DebugSection.Metrics]: { View: fetched(async () => (await import('./MetricsModule/MetricsModule')).MetricsModule) },
  [DebugSection.AppState]: { View: AppStateModule },
  [DebugSection.SocketServerState]: {
    View: SocketServerStateModule,
    // The store is passed in at the click, so this table needs none when the module loads.
    takeSnapshot: store => store.updateSocketServerState(),
    clean: store => store.cleanSocketServerState(),
  },
  [DebugSection.PublicDatabaseState]: {
    View: PublicDatabase,
    takeSnapshot: store => store.updatePublicDatabaseState(),
    clean: store => store.cleanPublicDatabaseState(),
  },
  [DebugSection.PrivateDatabaseState]: {
    View: PrivateDatabase,
    takeSnapshot: store => store.updatePrivateDatabaseState(),
    clean: store => store.cleanPrivateDatabaseState(),
  },
  [DebugSection.FilesStorageState]: { View: FilesStorageModule },
  [DebugSection.ActiveCallState]: { View: ActiveCallStateModule },
  [DebugSection.JobsState]: { View: JobsStateModule },
  [DebugSection.ApiRequests]: { View: ApiRequestsModule, clean: store => store.cleanApiRequests() },
  [DebugSection.SocketMessages]: { View: SocketMessagesModule, clean: store => store.cleanSocketMessages() },
  [DebugSection.DebugMessages]: { View: DebugMessagesModule, clean: store => store.cleanDebugMessages() },
  [DebugSection.MediaStreams]: { View: MediaStreamsModule, clean: store => store.cleanMediaStreams() },
  [DebugSection.ObjectUrls]: { View: ObjectUrlsModule, clean: store => store.cleanObjectUrls() },
  [DebugSection.SQLStatements]: { View: SqlStatementsModule, clean: store => store.cleanSQLStatements() },
  [DebugSection.GridGenerator]: { View: GridGenerator },
}
