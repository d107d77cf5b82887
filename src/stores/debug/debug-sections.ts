import { DebugSection } from 'src/core/base/debug'

/** `isCollectable`: a log that is kept while somebody wants it. */
type Row = { title: string; isCollectable?: true }

/** In the order in which they are offered. Whoever reads them helps others, in English. */
export const DEBUG_SECTIONS: Readonly<Record<DebugSection, Row>> = {
  [DebugSection.VariablesState]: { title: 'Variables State' },
  [DebugSection.Metrics]: { title: 'Metrics' },
  [DebugSection.AppState]: { title: 'App State' },
  [DebugSection.SocketServerState]: { title: 'SocketServer State' },
  [DebugSection.PublicDatabaseState]: { title: 'Public Database State' },
  [DebugSection.PrivateDatabaseState]: { title: 'Private Database State' },
  [DebugSection.FilesStorageState]: { title: 'Files Storage State' },
  [DebugSection.ActiveCallState]: { title: 'Active CallTiles State' },
  [DebugSection.JobsState]: { title: 'Jobs State' },
  [DebugSection.ApiRequests]: { title: 'Api Requests', isCollectable: true },
  [DebugSection.SocketMessages]: { title: 'Socket Messages', isCollectable: true },
  [DebugSection.DebugMessages]: { title: 'Debug Messages', isCollectable: true },
  [DebugSection.MediaStreams]: { title: 'Media Streams', isCollectable: true },
  [DebugSection.ObjectUrls]: { title: 'Object Urls', isCollectable: true },
  [DebugSection.SQLStatements]: { title: 'SQL Statements', isCollectable: true },
  [DebugSection.GridGenerator]: { title: 'Grid Generator' },
}
