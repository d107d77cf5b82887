import { desktopBridge } from './desktop-bridge'
import type { SavedFile, ShellAnswer, ShellChannel, ShellEvents, ShellPayload } from './desktop-channels'
import { translate } from '../language/i18n'

async function request<C extends ShellChannel>(
  channel: C,
  ...[payload]: [ShellPayload<C>] extends [void] ? [] : [payload: ShellPayload<C>]
): Promise<ShellAnswer<C>> {
  const bridge = desktopBridge()
  if (!bridge) throw new Error(`${channel}: there is no desktop shell`)
  return bridge.invoke(channel, payload)
}

const event =
  <E extends keyof ShellEvents>(channel: E) =>
  (listener: (payload: ShellEvents[E]) => void) =>
    desktopBridge()?.on(channel, listener)

/** Everything the page asks of the desktop shell; each operation forwards one request and adds nothing. */
export const desktopApi = {
  rootStoreInitialized: () => request('RootStoreInitialized'),
  getDebugState: () => request('GetDebugState'),
  openURL: (url: string) => request('OpenURL', { url }),
  getDeviceIdHaystack: () => request('GetDeviceIdHaystack'),
  saveDeviceIdHaystack: (haystack: string) => request('SaveDeviceIdHaystack', { haystack }),
  getSharingSources: (type: 'screen' | 'window') => request('GetScreenCaptureSources', { type }),
  setSharingSource: (sourceId: string) => request('SetScreenCaptureSource', sourceId),
  getScreenSharingAccessStatus: () => request('GetScreenSharingAccessStatus'),
  restoreWindow: () => request('RestoreWindow'),
  updateUnreadBadge: (count: number, base64: string | null) => request('UpdateUnreadBadge', { count, base64 }),
  newChatMessage: (channel: string, chatId: string, title: string, body: string) =>
    request('NewChatMessage', { channel, chatId, title, body }),
  showApp: () => request('ShowApp'),
  toggleFlashFrame: (status: boolean) => request('ToggleFlashFrame', { status }),
  quit: () => request('Quit'),
  quitAndInstall: () => request('QuitAndInstall'),
  downloadUpdate: (silent: boolean) => request('DownloadUpdate', { silent }),
  updateTranslations: () =>
    request('UpdateTranslations', {
      trayShowLabel: translate('buttons.show'),
      trayHideLabel: translate('buttons.hide'),
      trayQuitLabel: translate('buttons.quit'),
    }),
  clearPartitionCache: (userId: string, origin?: string) => request('ClearPartitionCache', { userId, origin }),
  requestSelectFolderDialog: () => request('RequestSelectFolderDialog'),
  startDicomBridgeInboxAutoWatcher: (path: string) => request('StartDicomBridgeInboxAutoWatcher', { path }),
  stopDicomBridgeInboxAutoWatcher: (path: string) => request('StopDicomBridgeInboxAutoWatcher', { path }),
  startDicomBridgeInboxManualWatcher: (path: string) => request('StartDicomBridgeInboxManualWatcher', { path }),
  stopDicomBridgeInboxManualWatcher: (path: string) => request('StopDicomBridgeInboxManualWatcher', { path }),
  dicomBridgeCopyFileToOutboxAuto: (filePath: string, fileName: string, dicomBridgeStorageLocation: string) =>
    request('DicomBridgeCopyFileToOutboxAuto', { filePath, fileName, dicomBridgeStorageLocation }),
  getDicomBridgeInboxAutoDirContent: (dicomBridgeStorageLocation: string) =>
    request('GetDicomBridgeInboxAutoDirContent', { dicomBridgeStorageLocation }),
  getDicomBridgeInboxManualDirContent: (dicomBridgeStorageLocation: string) =>
    request('GetDicomBridgeInboxManualDirContent', { dicomBridgeStorageLocation }),
  deleteFileByAbsolutePath: (path: string) => request('DeleteFileByAbsolutePath', { path }),
  getMetrics: () => request('GetMetrics'),
  readForeignSite: (url: string, limit: number) => request('ReadForeignSite', { url, limit }),

  files: {
    createAppDir: () => request('CreateAppDir'),
    createUserDir: (userId: string) => request('CreateUserDir', { userId }),
    cleanOldGuests: (userId?: string) => request('CleanOldGuests', { userId }),
    writeAvatar: (userId: string, local: boolean, avatarUserId: string, data: string) =>
      request('WriteAvatar', { userId, local, avatarUserId, data }),
    removeAvatar: (userId: string, local: boolean, avatarUserId: string) =>
      request('RemoveAvatar', { userId, local, avatarUserId }),
    getAvatarUrl: (userId: string, local: boolean, avatarUserId: string) =>
      request('GetAvatarUrl', { userId, local, avatarUserId }),
    writeBackground: (userId: string, filename: string, data: ArrayBuffer) =>
      request('WriteBackground', { userId, filename, data }),
    getBackgroundsUrls: (userId: string) => request('GetBackgroundsUrls', { userId }),
    deleteBackground: (userId: string, filename: string) => request('DeleteBackground', { userId, filename }),
    writeFile: (userId: string, dir: string, hash: string, data: ArrayBuffer) =>
      request('WriteFile', { userId, dir, hash, data }),
    deleteFile: (userId: string, dir: string, hash: string) => request('DeleteFile', { userId, dir, hash }),
    deleteEmptyDir: (userId: string, dir: string) => request('DeleteEmptyDir', { userId, dir }),
    preSaveAllFiles: (files: Record<string, string>) => request('PreSaveAllFiles', { files }),
    saveAllFiles: (savePath: string, files: SavedFile[]) => request('SaveAllFiles', { savePath, files }),
    getFileUrl: (userId: string, dir: string, hash: string) => request('GetFileUrl', { userId, dir, hash }),
    getFilePath: (userId: string, dir: string, hash: string) => request('GetFilePath', { userId, dir, hash }),
    getExpectedFilePath: (userId: string, dir: string, hash: string) =>
      request('GetExpectedFilePath', { userId, dir, hash }),
    writeSegment: (userId: string, hash: string, segment: number, data: ArrayBuffer) =>
      request('WriteSegment', { userId, hash, segment, data }),
    composeSegments: (userId: string, hash: string, dir: string) => request('ComposeSegments', { userId, hash, dir }),
    getSegmentsCount: (userId: string, hash: string) => request('GetSegmentsCount', { userId, hash }),
    deleteSegments: (userId: string, hash: string) => request('DeleteSegments', { userId, hash }),
    copyEditorFileToUserFiles: (userId: string, name: string, targetDir: string, targetHash: string) =>
      request('CopyEditorFileToUserFiles', { userId, name, targetDir, targetHash }),
    writeEditorFileChunk: (userId: string, name: string, data: ArrayBuffer, firstChunk: boolean) =>
      request('WriteEditorFileChunk', { userId, name, data, firstChunk }),
    writeEditorDicomFile: (
      userId: string,
      patientId: string,
      studyId: string,
      seriesId: string,
      id: string,
      data: ArrayBuffer,
    ) => request('WriteEditorDicomFile', { userId, patientId, studyId, seriesId, id, data }),
    deleteEditorFile: (userId: string, name: string) => request('DeleteEditorFile', { userId, name }),
    deleteEditorDicomDir: (userId: string, patientId: string) => request('DeleteEditorDicomDir', { userId, patientId }),
    getEditorFileUrl: (userId: string, name: string) => request('GetEditorFileUrl', { userId, name }),
    getEditorFile: (userId: string, name: string) => request('GetEditorFile', { userId, name }),
    getEditorFileNames: (userId: string) => request('GetEditorFileNames', { userId }),
    getEditorDicomFile: (userId: string, patientId: string, studyId: string, seriesId: string, id: string) =>
      request('GetEditorDicomFile', { userId, patientId, studyId, seriesId, id }),
    getDirContent: (path?: string) => request('GetDirContent', { path }),
  },

  /** Listeners are never removed: they live until the page closes. */
  on: {
    protocolUrl: event('ProtocolURL'),
    openChat: event('OpenChat'),
    externalUrl: event('ExternalUrl'),
    updateDownloadProgress: event('UpdateDownloadProgress'),
    updateDownloaded: event('UpdateDownloaded'),
    updateError: event('UpdateError'),
    addDicomBridgeInboxAutoFile: event('AddDicomBridgeInboxAutoFile'),
    dicomBridgeInboxAutoWatcherError: event('DicomBridgeInboxAutoWatcherError'),
    addDicomBridgeInboxManualFile: event('AddDicomBridgeInboxManualFile'),
    dicomBridgeInboxManualWatcherError: event('DicomBridgeInboxManualWatcherError'),
  },
} as const

export type DesktopApi = typeof desktopApi
