/**
 * What the page and the desktop shell say to each other: one row for each channel. An error text is empty or absent
 * when the work is done. The types are all there is: both sides compile against this table.
 */
type Request<Payload, Answer = void> = { payload: Payload; answer: Answer }
type ErrorText = string | undefined

type SharingSource = { id: string; name: string; image: string; enabled: boolean; type: 'screen' | 'window' }
type SelectedFolder = { path: string; hasPermission: boolean }
type WatcherState = { hasPermission: boolean; pathExist: boolean }
type InboxEntry = { name: string; path: string; isDir: boolean }
type ShellDirEntry = { name: string; path: string; isDir: boolean; size?: number }
type SaveTarget = { error?: string; existingFileIds: string[]; savePath?: string; canceled: boolean }
export type SavedFile = { userId: string; dir: string; hash: string; name: string }
export type ProcessMetric = {
  pid: number
  type: string
  serviceName?: string
  name?: string
  /** Kilobytes and per cent. */
  memory: { workingSetSize: number }
  cpu: { percentCPUUsage: number }
}

/** `content` is base64: an answer is either text or bytes. */
type ForeignAnswer = { url: string; type: string; content: string; isCut: boolean }

type User = { userId: string }
type AvatarKey = User & { local: boolean; avatarUserId: string }
type FileKey = User & { dir: string; hash: string }
type Segments = User & { hash: string }
type EditorFile = User & { name: string }
type DicomKey = User & { patientId: string; studyId: string; seriesId: string; id: string }
type Storage = { dicomBridgeStorageLocation: string }

type ShellRequests = {
  RootStoreInitialized: Request<void>
  GetDebugState: Request<void, boolean>
  OpenURL: Request<{ url: string }>
  GetDeviceIdHaystack: Request<void, string | undefined>
  SaveDeviceIdHaystack: Request<{ haystack: string }>
  GetScreenCaptureSources: Request<{ type: 'screen' | 'window' }, SharingSource[]>
  SetScreenCaptureSource: Request<string>
  GetScreenSharingAccessStatus: Request<void, string>
  RestoreWindow: Request<void>
  UpdateUnreadBadge: Request<{ count: number; base64: string | null }>
  NewChatMessage: Request<{ channel: string; chatId: string; title: string; body: string }>
  ShowApp: Request<void>
  ToggleFlashFrame: Request<{ status: boolean }>
  Quit: Request<void>
  QuitAndInstall: Request<void>
  DownloadUpdate: Request<{ silent: boolean }>
  UpdateTranslations: Request<{ trayShowLabel: string; trayHideLabel: string; trayQuitLabel: string }>
  ClearPartitionCache: Request<{ userId: string; origin?: string }>
  RequestSelectFolderDialog: Request<void, SelectedFolder | undefined>
  StartDicomBridgeInboxAutoWatcher: Request<{ path: string }, WatcherState | undefined>
  StopDicomBridgeInboxAutoWatcher: Request<{ path: string }>
  StartDicomBridgeInboxManualWatcher: Request<{ path: string }, WatcherState | undefined>
  StopDicomBridgeInboxManualWatcher: Request<{ path: string }>
  /** Beside what is there: programs may not have read a file of the same name yet. */
  DicomBridgeCopyFileToOutboxAuto: Request<{ filePath: string; fileName: string } & Storage, ErrorText>
  /** Without what is still being written. */
  GetDicomBridgeInboxAutoDirContent: Request<Storage, InboxEntry[]>
  GetDicomBridgeInboxManualDirContent: Request<Storage, InboxEntry[]>
  DeleteFileByAbsolutePath: Request<{ path: string }, ErrorText>
  GetMetrics: Request<void, { metrics: ProcessMetric[] }>
  /** The page may not read other sites. */
  ReadForeignSite: Request<{ url: string; limit: number }, ForeignAnswer | null>

  CreateAppDir: Request<void>
  CreateUserDir: Request<User>
  CleanOldGuests: Request<{ userId?: string }>
  WriteAvatar: Request<AvatarKey & { data: string }, ErrorText>
  RemoveAvatar: Request<AvatarKey, ErrorText>
  GetAvatarUrl: Request<AvatarKey, string | undefined>
  WriteBackground: Request<User & { filename: string; data: ArrayBuffer }, ErrorText>
  GetBackgroundsUrls: Request<User, string[]>
  DeleteBackground: Request<User & { filename: string }>
  WriteFile: Request<FileKey & { data: ArrayBuffer }, ErrorText>
  DeleteFile: Request<FileKey>
  DeleteEmptyDir: Request<User & { dir: string }>
  PreSaveAllFiles: Request<{ files: Record<string, string> }, SaveTarget>
  SaveAllFiles: Request<{ savePath: string; files: SavedFile[] }, string[]>
  GetFileUrl: Request<FileKey, string | undefined>
  GetFilePath: Request<FileKey, string | undefined>
  GetExpectedFilePath: Request<FileKey, string>
  WriteSegment: Request<Segments & { segment: number; data: ArrayBuffer }, ErrorText>
  ComposeSegments: Request<Segments & { dir: string }, ErrorText>
  GetSegmentsCount: Request<Segments, number>
  DeleteSegments: Request<Segments>
  CopyEditorFileToUserFiles: Request<EditorFile & { targetDir: string; targetHash: string }, ErrorText>
  WriteEditorFileChunk: Request<EditorFile & { data: ArrayBuffer; firstChunk: boolean }, ErrorText>
  WriteEditorDicomFile: Request<DicomKey & { data: ArrayBuffer }, ErrorText>
  DeleteEditorFile: Request<EditorFile>
  DeleteEditorDicomDir: Request<User & { patientId: string }>
  GetEditorFileUrl: Request<EditorFile, string | undefined>
  GetEditorFile: Request<EditorFile, ArrayBuffer | undefined>
  GetEditorFileNames: Request<User, string[]>
  GetEditorDicomFile: Request<DicomKey, ArrayBuffer | undefined>
  GetDirContent: Request<{ path?: string }, ShellDirEntry[]>

  /** One operation of the SQLite plugin's interface. */
  SQLite: Request<{ operation: string; argument?: unknown }, unknown>
}

type InboxFile = { fileName: string; path: string }

export type ShellEvents = {
  ProtocolURL: { protocolURL: string }
  OpenChat: { channel: string; chatId: string }
  ExternalUrl: { url: string }
  UpdateDownloadProgress: { percent: number }
  UpdateDownloaded: Record<string, unknown>
  UpdateError: Record<string, unknown>
  AddDicomBridgeInboxAutoFile: InboxFile
  AddDicomBridgeInboxManualFile: InboxFile
  DicomBridgeInboxAutoWatcherError: { message: string }
  DicomBridgeInboxManualWatcherError: { message: string }
}

export type ShellChannel = keyof ShellRequests
export type ShellPayload<C extends ShellChannel> = ShellRequests[C]['payload']
export type ShellAnswer<C extends ShellChannel> = ShellRequests[C]['answer']
