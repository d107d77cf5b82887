/*
 * Keeps a user's avatars, backgrounds, files and temporary data in a phone app or in the browser.
 * An instance turns names into paths below the user's directory and gives the work either to
 * Capacitor's Filesystem or to a platform object chosen in the constructor. Failures are emitted
 * and returned as text, returned as text alone, or turned into nothing where a result is merely
 * missing. Writes of received files, segments and editor chunks are handed to lateWrites together
 * with the deletion that undoes them. The static methods make, list and remove directories, and
 * the avatar queue and the running removals are shared between instances.
 */
import { Encoding, type FileInfo, Filesystem } from '@capacitor/filesystem'
import { isBackgroundPicture } from 'src/core/media/background-files'
import { BaseStore } from 'src/core/base/base-store'
import { log, logAs } from 'src/core/base/decorators'
import { describeException, describeSaveFailure } from 'src/core/failures/describe-exception'
import { Environment } from 'src/core/environment/environment'
import { errorText, orNothing } from 'src/core/failures/failures'
import { THUMB_SUFFIX } from 'src/core/media/file-types'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { joinPath } from 'src/core/addresses/path-part'
import { FileChunkClient } from 'src/core/plugins/file-chunk-client'
import { NativeUtils } from 'src/core/plugins/native-utils'
import { isGuestId } from 'src/core/accounts/user-id'
import { directory } from './app-directory'
import { browserFiles, deleteBrowserDir } from './browser-files'
import { appPath, deviceIdFilePath, getUserPaths, publicDbPath, type UserPaths } from './file-paths'
import type { DirContentEntry, DownloadItem, FilesApi, NativeDownloadItem, OnProgress } from './files-api'
import { LateWrites } from './late-writes'
import { getFileUri, phoneFiles } from './phone-files'
import { receivedFiles } from './received-files'

type PathParts = [directory: string, ...names: string[]]

/**
 * An empty string means done. A text that isn't empty has already been emitted, so a caller who
 * showed it again would tell people twice.
 */
async function reportFailure(work: () => Promise<unknown>): Promise<string> {
  const message = await getFailure(work)
  if (message) BaseStore.emitError(describeException(message))
  return message
}

/** For work whose caller tells people of it. */
const getFailure = async (work: () => Promise<unknown>) => (await errorText(work)) ?? ''

/**
 * Rejects when there is no such directory, which callers use with orNothing as a test of
 * existence. An empty directory passes that test, since an empty array is truthy.
 */
async function list(path: string): Promise<FileInfo[]> {
  return (await Filesystem.readdir({ path, directory })).files
}

const remove = (path: string) => Filesystem.deleteFile({ path, directory })
async function removeDir(path: string) {
  if (Environment.isWeb) return deleteBrowserDir(path)
  // One that is gone already is no failure: whoever repeats a deletion comes to its end.
  if (await orNothing(() => list(path))) await Filesystem.rmdir({ path, directory, recursive: true })
}

/** The files of one user in a phone app or in the browser. */
export class FilesApiCommon extends BaseStore implements FilesApi {
  /** One after another for each file, so that the last one issued wins. */
  private static readonly avatarWrites = new KeyedQueue()
  /** User directories that are being removed; a user who signs in again waits for the end. */
  private static readonly removals = new Map<string, Promise<unknown>>()

  readonly paths: UserPaths
  /**
   * What differs between browser and phone: writing, reading, copying, addresses, segments and the
   * deletion of large files. Avatars are read, and names listed, through Filesystem on both.
   */
  private readonly platform
  private readonly lateWrites = new LateWrites()

  constructor(readonly userId: string) {
    super('FilesApiCommon')
    this.paths = getUserPaths(userId)
    this.platform = Environment.isWeb ? browserFiles : phoneFiles(this.paths.tempPath)
    // A constructor can't wait, so the setup runs on by itself and a failure is only logged.
    if (!Environment.isWeb) FileChunkClient.setup().catch(console.error)
  }

  @log('local', 'avatarUserId')
  writeAvatar(local: boolean, avatarUserId: string, data: string) {
    return reportFailure(() => {
      const path = this.getAvatarPath(local, avatarUserId)
      // The path is the key, so a write and a removal of the same avatar keep their order even
      // when two instances ask for them.
      return FilesApiCommon.avatarWrites.run(path, () => this.platform.writeText(path, data))
    })
  }

  @log('local', 'avatarUserId')
  removeAvatar(local: boolean, avatarUserId: string) {
    return reportFailure(() => {
      const path = this.getAvatarPath(local, avatarUserId)
      return FilesApiCommon.avatarWrites.run(path, async () => {
        // Looked up first, because deleting a missing file would fail and be reported to people.
        // The look belongs inside the queue: an earlier write of this avatar has ended by then.
        if (await orNothing(() => Filesystem.stat({ path, directory }))) await remove(path)
      })
    })
  }

  @log('local', 'avatarUserId')
  getAvatarUrl(local: boolean, avatarUserId: string) {
    // The stored text is itself what callers use as the address, so the content of the file is
    // returned and not its path.
    return orNothing(async () => {
      const path = this.getAvatarPath(local, avatarUserId)
      return (await Filesystem.readFile({ path, directory, encoding: Encoding.UTF8 })).data as string
    })
  }

  @log()
  getPicturedIds() {
    return orNothing(async () => {
      const entries = await Promise.all([this.paths.avatarsPath, this.paths.localAvatarsPath].map(list))
      // Trimming takes off the blank that getAvatarPath adds, which leaves the user id. Somebody
      // with a picture in both directories counts once. If either directory can't be listed,
      // Promise.all rejects and the whole answer is nothing.
      return new Set(entries.flat().map(({ name }) => name.trim()))
    })
  }

  @log('filename')
  writeBackground(filename: string, blob: Blob) {
    return this.writeFileBase([this.paths.backgroundsPath, filename], blob)
  }

  /** Pictures and the thumbnails of videos; the videos themselves are left out. */
  @log()
  async getBackgroundsUrls() {
    const urls = await Promise.all((await this.getBackgroundNames()).map(name => this.getBackgroundUrl(name)))
    // A picture without an address is dropped here, so it doesn't take the others with it.
    return urls.filter(url => url !== undefined)
  }

  @log()
  async getBackgroundNames() {
    // Not wrapped in orNothing: a directory that can't be listed makes this reject, and
    // getBackgroundsUrls with it.
    return (await list(this.paths.backgroundsPath)).map(({ name }) => name).filter(isBackgroundPicture)
  }

  @log('filename')
  getBackgroundUrl(filename: string) {
    return this.getFileUrlBase([this.paths.backgroundsPath, filename])
  }

  @log('filename')
  async deleteBackground(filename: string) {
    // A failed deletion is swallowed, so deleting a background twice is no error, and the caller
    // can't tell whether a file was there.
    await orNothing(() => remove(joinPath(this.paths.backgroundsPath, filename)))
  }

  @log('dir', 'hash')
  writeFile(dir: string, hash: string, blob: Blob) {
    return this.writeUserFile(dir, hash, path => this.platform.write(path, blob))
  }

  @log('dir', 'hash')
  getFileUrl(dir: string, hash: string) {
    return this.getFileUrlBase([this.paths.filesPath, dir, hash])
  }

  @log('dir', 'hash')
  async getFilePath(dir: string, hash: string) {
    // Undefined for a file that isn't stored, whereas getExpectedFilePath tells where it would
    // lie. In the browser both give undefined.
    return (await this.isFileExist(dir, hash)) ? this.getExpectedFilePath(dir, hash) : undefined
  }

  @log('dir', 'hash')
  getExpectedFilePath(dir: string, hash: string) {
    return orNothing(async () =>
      Environment.isWeb ? undefined : getFileUri(joinPath(this.paths.filesPath, dir, hash)),
    )
  }

  @log('dir')
  async deleteFile(dir: string, ...hashes: string[]) {
    await Promise.all(
      hashes.map(async hash => {
        // Two separate attempts, so a file without a thumbnail, or a thumbnail whose file is gone,
        // doesn't keep the other from being deleted.
        await orNothing(() => this.platform.delete(joinPath(this.paths.filesPath, dir, hash)))
        await orNothing(() => remove(joinPath(this.paths.filesPath, dir, `${hash}${THUMB_SUFFIX}`)))
      }),
    )
    // Has to follow the deletions above: only then is a directory that held nothing but these
    // files empty. If it held three files and two hashes were given, one entry is left and the
    // directory stays.
    await orNothing(async () => {
      const path = joinPath(this.paths.filesPath, dir)
      // Not recursive: a file that arrives meanwhile keeps its directory.
      if (!(await list(path)).length) await Filesystem.rmdir({ path, directory })
    })
  }

  @log('dir', 'hash')
  async isFileExist(dir: string, hash: string) {
    return !!(await orNothing(() => Filesystem.stat({ path: joinPath(this.paths.filesPath, dir, hash), directory })))
  }

  @log('hash', 'segment')
  writeSegment(hash: string, segment: number, data: ArrayBuffer) {
    // The undo removes all segments of this hash, not only the one being written. A failure is
    // returned but not emitted.
    return this.lateWrites.watch(
      getFailure(() => this.platform.segments.write(joinPath(this.paths.segmentsPath, hash), segment, data)),
      () => this.deleteSegments(hash),
    )
  }

  @log('hash', 'size')
  async getSegmentsHash(hash: string, size: number) {
    return (
      (await orNothing(() => this.platform.segments.getHash(joinPath(this.paths.segmentsPath, hash), size))) ?? null
    )
  }

  @log('hash', 'dir')
  composeSegments(hash: string, dir: string, mimeType: string) {
    // The result is a user file under dir and hash, so what undoes it is deleteFile and not
    // deleteSegments.
    return this.writeUserFile(dir, hash, path =>
      this.platform.segments.join(joinPath(this.paths.segmentsPath, hash), path, mimeType),
    )
  }

  @log('hash')
  async getSegmentsCount(hash: string) {
    // A count that can't be read is 0, the same as having no segments.
    return (await orNothing(() => this.platform.segments.count(joinPath(this.paths.segmentsPath, hash)))) ?? 0
  }

  @log('hash')
  async deleteSegments(hash: string) {
    await orNothing(() => this.platform.segments.delete(joinPath(this.paths.segmentsPath, hash)))
  }

  @log('name', 'targetDir', 'targetHash')
  copyEditorFileToUserFiles(name: string, targetDir: string, targetHash: string) {
    return this.writeUserFile(targetDir, targetHash, path =>
      this.platform.copy(joinPath(this.paths.editorFilesPath, name), path),
    )
  }

  @log('name', 'blob')
  writeEditorFile(name: string, blob: Blob) {
    return this.writeFileBase([this.paths.editorFilesPath, name], blob)
  }

  @log('name', 'blob')
  writeDownloadFile(name: string, blob: Blob) {
    return this.writeFileBase([this.paths.tempPath, name], blob)
  }

  @log('name', 'blob', 'firstChunk')
  writeEditorFileChunk(name: string, blob: Blob, firstChunk: boolean, onProgress?: OnProgress) {
    // The undo deletes the whole editor file, since a single chunk can't be taken out again.
    return this.lateWrites.watch(
      getFailure(() =>
        this.platform.writeChunk(joinPath(this.paths.editorFilesPath, name), blob, firstChunk, onProgress),
      ),
      () => this.deleteEditorFile(name),
    )
  }

  @log('name')
  getEditorFile(name: string) {
    return this.getFileBase([this.paths.editorFilesPath, name])
  }

  getEditorFileHash(name: string) {
    return receivedFiles.readHash(joinPath(this.paths.editorFilesPath, name))
  }

  @log()
  async getEditorFileNames() {
    const { editorFilesPath } = this.paths
    // A directory that can't be listed counts as empty, so the names that receivedFiles knows
    // still come through.
    const entries = (await orNothing(() => list(editorFilesPath))) ?? []
    // Cuts a name that comes with a path to its last part: "drafts/photo.jpg" gives "photo.jpg".
    const names = entries.filter(entry => entry.type === 'file').map(entry => entry.name.split('/').at(-1) ?? '')
    // A file may be known to both sources; the Set lets its name appear once.
    return [...new Set([...names, ...receivedFiles.list(editorFilesPath)])]
  }

  @log('name')
  async deleteEditorFile(name: string) {
    await orNothing(() => this.platform.delete(joinPath(this.paths.editorFilesPath, name)))
  }

  @log('name')
  getEditorFileUrl(name: string) {
    return this.getFileUrlBase([this.paths.editorFilesPath, name])
  }

  @logAs('FilesApiCommon.deleteDir', 'path')
  deleteUserDir() {
    // Must come before the removal: the writes watched so far may still be under way, and what
    // they leave would lie in a directory that is going.
    this.lateWrites.end()
    return reportFailure(() => FilesApiCommon.removeUserDir(this.paths.userPath))
  }

  /** Phone apps only, like the next two. */
  @logAs('FilesApiCommon.downloadFiles', 'files')
  async downloadFiles(files: DownloadItem[]) {
    await reportFailure(async () => {
      const items = files.map(async ({ dir, hash, fileName, mimeType }) => ({
        filePath: await getFileUri(joinPath(this.paths.filesPath, dir, hash)),
        fileName,
        mimeType,
      }))
      // One address that can't be had makes Promise.all reject, so none of the files is saved and
      // a single failure is reported.
      await this.downloadNativeFiles(await Promise.all(items))
    })
  }

  @logAs('FilesApiCommon.downloadBlob', 'fileName', 'mimeType', 'blob')
  async downloadBlob(fileName: string, mimeType: string, blob: Blob): Promise<boolean> {
    // A random name keeps two downloads of the same fileName apart. People see only fileName.
    const path = joinPath(this.paths.tempPath, crypto.randomUUID())
    try {
      if (await reportFailure(() => this.platform.write(path, blob))) return false
      // The await matters: without it the finally block would delete the temporary copy while the
      // native side is still saving it.
      return await this.downloadNativeFiles([{ filePath: await getFileUri(path), fileName, mimeType }])
    } finally {
      await orNothing(() => remove(path))
    }
  }

  /** False when one of them isn't there, which has been reported. */
  async downloadNativeFiles(files: NativeDownloadItem[]): Promise<boolean> {
    // Nothing to save counts as saved, and the native side isn't asked.
    if (!files.length) return true
    // Changes only after the native call has answered, so it stays false when that call throws.
    let areSaved = false
    await reportFailure(async () => {
      const { results, folderName } = await NativeUtils.downloadFiles({ files })
      // The length is tested because every() is true for an empty list. With three files of which
      // two are saved, this is false, one error is emitted for the third, and the message of
      // success still follows.
      areSaved = results.length > 0 && results.every(({ success }) => success)
      results.forEach(({ success, reason }, i) => {
        if (success) return
        // Results are matched to files by position, so both lists must have the same order.
        BaseStore.emitError(describeSaveFailure(files[i].fileName, reason))
      })
      if (!results.some(result => result.success)) return
      BaseStore.emitInfo({
        message: files.length > 1 ? 'content.labels.files_downloaded' : 'content.labels.file_downloaded',
        options: { directory: folderName },
      })
    })
    return areSaved
  }

  /**
   * The common way for whatever ends up below filesPath. Failures go back to the caller without
   * being emitted. The inner function is async so that a name refused by joinPath becomes a
   * rejection, and the undo through deleteFile also takes the thumbnail and a directory left
   * empty.
   */
  private writeUserFile(dir: string, hash: string, write: (path: string) => Promise<unknown>) {
    return this.lateWrites.watch(
      getFailure(async () => write(joinPath(this.paths.filesPath, dir, hash))),
      () => this.deleteFile(dir, hash),
    )
  }

  /**
   * Unlike writeUserFile, this emits the failure itself and leaves lateWrites out.
   */
  private writeFileBase(path: PathParts, blob: Blob) {
    return reportFailure(() => this.platform.write(joinPath(...path), blob))
  }

  private async getFileBase(path: PathParts) {
    return (await orNothing(() => this.platform.read(joinPath(...path)))) ?? null
  }

  private getFileUrlBase(path: PathParts) {
    return orNothing(() => this.platform.getUrl(joinPath(...path)))
  }

  private getAvatarPath(local: boolean, avatarUserId: string) {
    // The trailing blank belongs to the name: stored avatars are found by it.
    return `${joinPath(local ? this.paths.localAvatarsPath : this.paths.avatarsPath, avatarUserId)} `
  }

  @logAs('FilesApiCommon.getDirContent', 'path')
  static async getDirContent(directoryPath?: string): Promise<DirContentEntry[]> {
    // An empty path means the app's directory too, hence || and not ??.
    const path = directoryPath || appPath
    let content: DirContentEntry[] = []
    // A directory that can't be read is reported and gives an empty list, so the caller can't tell
    // it from an empty one by the result.
    await reportFailure(async () => {
      content = (await list(path)).map(({ name, type, size }) => {
        const isDir = type === 'directory'
        const entry = { name, path: `${path}/${name}`, isDir }
        // What lies in a browser's private file system has an empty place here.
        return isDir ? entry : { ...entry, size: receivedFiles.read(entry.path)?.size ?? size }
      })
    })
    return content
  }

  @logAs('FilesApiCommon.upsertDir', 'path')
  static async upsertDir(path: string) {
    // Asking first keeps mkdir from failing on a directory that exists. The empty string says, as
    // in reportFailure, that all is well.
    if (await orNothing(() => list(path))) return ''
    return reportFailure(async () => {
      try {
        await Filesystem.mkdir({ path, directory, recursive: true })
      } catch (error) {
        // Made by somebody else meanwhile.
        if (!(await orNothing(() => list(path)))) throw error
      }
    })
  }

  @logAs('FilesApiCommon.createAppDir')
  static createAppDir() {
    return FilesApiCommon.upsertDir(appPath)
  }

  @logAs('FilesApiCommon.createUserDir')
  static async createUserDir(userId: string) {
    await reportFailure(async () => {
      const paths = getUserPaths(userId)
      // A removal still running would delete the directories made below. One that fails doesn't
      // keep the user out, as orNothing drops its error.
      await orNothing(async () => FilesApiCommon.removals.get(paths.userPath))
      // Goes in the order of USER_DIRECTORIES, so temp comes before what lies in it. The first
      // failure ends the work without another report, because upsertDir has made one.
      for (const path of Object.values(paths)) if (await FilesApiCommon.upsertDir(path)) return
      // Drafts and downloads of a run that ended in the middle.
      const left = (await list(paths.tempPath)).filter(entry => entry.type === 'file')
      // Each file is deleted on its own, and one that can't be deleted is passed over. The
      // directories for segments and editor files stay, since only plain files were picked.
      await Promise.all(left.map(entry => orNothing(() => remove(`${paths.tempPath}/${entry.name}`))))
    })
  }

  private static removeUserDir(path: string) {
    // The map holds the promise that includes this cleanup, so whoever waits for it goes on after
    // the entry is gone. The callback can't run before the entry is set on the next line, because
    // promise callbacks wait until the running code has ended.
    const removal = removeDir(path).finally(() => FilesApiCommon.removals.delete(path))
    FilesApiCommon.removals.set(path, removal)
    return removal
  }

  @logAs('FilesApiCommon.cleanOldGuests')
  static cleanOldGuests(userId?: string) {
    // Nobody waits for this: the method returns at once, and a failed listing is reported later.
    void reportFailure(async () => {
      const names =
        userId === undefined
          ? (await list(appPath)).filter(entry => entry.type !== 'file').map(entry => entry.name)
          : [userId]
      // The filter also applies to a single given id, so the directory of a user who isn't a guest
      // is left alone.
      for (const name of names.filter(isGuestId)) {
        const path = getUserPaths(name).userPath
        // Goes through removeUserDir so that createUserDir can wait for it. A removal that fails
        // isn't reported.
        void orNothing(() => FilesApiCommon.removeUserDir(path))
      }
    })
  }

  @logAs('FilesApiCommon.getDeviceIdHaystack')
  static async getDeviceIdHaystack() {
    try {
      return (await Filesystem.readFile({ path: deviceIdFilePath, directory, encoding: Encoding.UTF8 })).data as string
    } catch (error) {
      console.log(error)
      // Stands for a file that is missing as well as for one that can't be read; the error is only
      // logged.
      return null
    }
  }

  /** A public database of the former id can't be opened any more; the database service makes it anew. */
  @logAs('FilesApiCommon.saveDeviceIdHaystack', 'haystack')
  static async saveDeviceIdHaystack(haystack: string) {
    // Comes before the new id is written: if the run ended in between in the other order, the new
    // id would meet the database of the former one.
    await orNothing(() => remove(publicDbPath))
    await Filesystem.writeFile({ path: deviceIdFilePath, directory, data: haystack, encoding: Encoding.UTF8 }).catch(
      console.log,
    )
  }
}
