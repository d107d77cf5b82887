import { Environment } from 'src/core/environment/environment'
import { FilesApiCommon } from './files-api-common'
import { FilesApiDesktop } from './files-api-desktop'

/**
 * The files of one signed-in user: message files by day and content hash, their thumbnails, avatars, call
 * backgrounds, segments of files still arriving, and what the editor works on.
 *
 * An error text is empty when the data is in place; any other text was reported already. Reads give nothing for what
 * isn't there, deletions ignore failures. Names are used as one path part each: a name that could leave its directory
 * is refused with the operation's usual failure.
 */
export interface FilesApi {
  readonly userId: string

  /** `local`: an avatar that the user chose for a contact, instead of the contact's own. */
  writeAvatar(local: boolean, avatarUserId: string, data: string): Promise<string>
  removeAvatar(local: boolean, avatarUserId: string): Promise<string>
  getAvatarUrl(local: boolean, avatarUserId: string): Promise<string | undefined>
  /** Everybody with an avatar of either kind; nothing where that can't be told. */
  getPicturedIds?(): Promise<Set<string> | undefined>

  writeBackground(filename: string, blob: Blob): Promise<string>
  getBackgroundsUrls(): Promise<string[]>
  /** The names behind these addresses. */
  getBackgroundNames(): Promise<string[]>
  /** Also of a video. */
  getBackgroundUrl(filename: string): Promise<string | undefined>
  deleteBackground(filename: string): Promise<void>

  /** `dir` is the day directory, "yyyy-MM-dd". */
  writeFile(dir: string, hash: string, blob: Blob): Promise<string>
  /** The caller owns the address; in the browser it is an object URL to be revoked. */
  getFileUrl(dir: string, hash: string): Promise<string | undefined>
  /** Native path of an existing file; nothing in the browser. */
  getFilePath(dir: string, hash: string): Promise<string | undefined>
  getExpectedFilePath(dir: string, hash: string): Promise<string | undefined>
  /** Deletes files of one day with their thumbnails, and the day's directory when nothing is left in it. */
  deleteFile(dir: string, ...hashes: string[]): Promise<void>
  isFileExist(dir: string, hash: string): Promise<boolean>

  /** The data is given away. */
  writeSegment(hash: string, segment: number, data: ArrayBuffer): Promise<string>
  /** The name of the content that has been written; null when only reading the file can tell. */
  getSegmentsHash(hash: string, size: number): Promise<string | null>
  /** Joins the segments 0 to n−1 to the file; with one missing it answers an error text and keeps them. */
  composeSegments(hash: string, dir: string, mimeType: string): Promise<string>
  getSegmentsCount(hash: string): Promise<number>
  deleteSegments(hash: string): Promise<void>

  copyEditorFileToUserFiles(name: string, targetDir: string, targetHash: string): Promise<string>
  writeEditorFile(name: string, blob: Blob): Promise<string>
  /** Reports no error: who attaches a file can name it. A browser, which takes all at once, tells how far it is. */
  writeEditorFileChunk(name: string, blob: Blob, firstChunk: boolean, onProgress?: OnProgress): Promise<string>
  getEditorFile(name: string): Promise<Blob | null>
  /** The name of the content where storing it has told; otherwise only reading can tell. */
  getEditorFileHash?(name: string): string | null
  getEditorFileUrl(name: string): Promise<string | undefined>
  getEditorFileNames(): Promise<string[]>
  deleteEditorFile(name: string): Promise<void>

  /** All of the user's files, once nobody will sign in with the account again. */
  deleteUserDir(): Promise<string>
}

/** How many bytes are written. */
export type OnProgress = (written: number) => void

export type DirContentEntry = { name: string; path: string; isDir: boolean; size?: number }

/** A stored message file to hand to the phone's download folder. */
export type DownloadItem = { dir: string; hash: string; fileName: string; mimeType: string }
export type NativeDownloadItem = { filePath: string; fileName: string; mimeType: string }

/** What is done before anybody is signed in, or when a session comes and goes. */
interface AppFilesApi {
  createAppDir(): Promise<unknown>
  createUserDir(userId: string): Promise<unknown>
  /** Starts removing one guest's files, or those of all guests of earlier runs. */
  cleanOldGuests(userId?: string): void
  getDirContent(path?: string): Promise<DirContentEntry[]>
  getDeviceIdHaystack(): Promise<string | null | undefined>
  saveDeviceIdHaystack(haystack: string): Promise<void>
}

const PlatformFilesApi: AppFilesApi & (new (userId: string) => FilesApi) = Environment.isDesktopApp
  ? FilesApiDesktop
  : FilesApiCommon

export const AppFiles: AppFilesApi = PlatformFilesApi

export function createFilesApi(userId: string): FilesApi {
  return new PlatformFilesApi(userId)
}
