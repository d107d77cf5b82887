/*
 * Serves one user's files on the desktop by calling the shell with the user id and plain names.
 * Names from callers are first tried with joinPath, in ask for reads and deletions and in write
 * for writes, so a refused name never reaches the shell. Writes of user files, segments and editor
 * chunks are also handed to lateWrites with the deletion that undoes them. Segments are digested
 * beside their writing, and deleteUserDir empties the user's folders one by one.
 */
import { BaseStore } from 'src/core/base/base-store'
import { describeException } from 'src/core/failures/describe-exception'
import { desktopApi } from 'src/core/desktop/desktop-api'
import { messageOf } from 'src/core/failures/failures'
import { THUMB_SUFFIX } from 'src/core/media/file-types'
import { joinPath } from 'src/core/addresses/path-part'
import { workSideBySide } from 'src/core/concurrency/side-by-side'
import type { DirContentEntry, FilesApi } from './files-api'
import { LateWrites } from './late-writes'
import { listBelow } from './list-below'
import { digestSegment, endDigest } from './media/digests'

const files = desktopApi.files

/** Asks the shell only about names that can't leave their directory; a refusal gives the usual failure. */
async function ask<T, F>(names: (string | number)[], failure: F, request: () => Promise<T>): Promise<T | F> {
  try {
    joinPath('', ...names)
  } catch {
    return failure
  }
  // Outside the try, so an error of the shell rejects and isn't taken for a refused name.
  return request()
}

/** The error text is empty when it is done. The caller tells people of it. */
async function write(names: (string | number)[], request: () => Promise<string | undefined>): Promise<string> {
  try {
    joinPath('', ...names)
  } catch (refusal) {
    return messageOf(refusal)
  }
  // A shell that answers undefined has succeeded too; callers get the empty text.
  return (await request()) ?? ''
}

/**
 * For avatars and backgrounds. The other writes return the text without emitting it.
 */
async function writeAndReport(names: (string | number)[], request: () => Promise<string | undefined>): Promise<string> {
  const error = await write(names, request)
  if (error) BaseStore.emitError(describeException(error))
  return error
}

/** Where the shell keeps a user's files, and what deletes one entry there. It has no call for the whole. */
const USER_FOLDERS: [folder: string, remove: (userId: string, entry: DirContentEntry) => Promise<unknown>][] = [
  // Their names end with a blank that the shell adds.
  ['avatars', (userId, { name }) => files.removeAvatar(userId, false, name.trimEnd())],
  ['localAvatars', (userId, { name }) => files.removeAvatar(userId, true, name.trimEnd())],
  ['backgrounds', (userId, { name }) => files.deleteBackground(userId, name)],
  [
    'files',
    async (userId, { name: dir, path }) => {
      // Files are deleted by directory and name, so the directory is emptied first; deleteEmptyDir
      // then has something it can remove.
      for (const { name } of await files.getDirContent(path)) await files.deleteFile(userId, dir, name)
      await files.deleteEmptyDir(userId, dir)
    },
  ],
  ['temp/segments', (userId, { name }) => files.deleteSegments(userId, name)],
  [
    'temp/editorFiles',
    (userId, { name, isDir }) =>
      isDir ? files.deleteEditorDicomDir(userId, name) : files.deleteEditorFile(userId, name),
  ],
]

const SIDE_BY_SIDE = 8

/**
 * A file of no bytes still gives a Blob, because an empty ArrayBuffer is truthy. Only null and
 * undefined give null.
 */
const blobOf = (bytes?: ArrayBuffer | null) => (bytes ? new Blob([bytes]) : null)

/** The files of one user in the desktop shell's own file system. */
export class FilesApiDesktop implements FilesApi {
  private readonly lateWrites = new LateWrites()

  constructor(readonly userId: string) {}

  writeAvatar(local: boolean, avatarUserId: string, data: string) {
    return writeAndReport([avatarUserId], () => files.writeAvatar(this.userId, local, avatarUserId, data))
  }

  async removeAvatar(local: boolean, avatarUserId: string) {
    // A refused name gives the empty text, as if the avatar were removed: none is stored under
    // such a name.
    return (await ask([avatarUserId], '', () => files.removeAvatar(this.userId, local, avatarUserId))) ?? ''
  }

  getAvatarUrl(local: boolean, avatarUserId: string) {
    return ask([avatarUserId], undefined, () => files.getAvatarUrl(this.userId, local, avatarUserId))
  }

  writeBackground(filename: string, blob: Blob) {
    return writeAndReport([filename], async () =>
      files.writeBackground(this.userId, filename, await blob.arrayBuffer()),
    )
  }

  getBackgroundsUrls() {
    return files.getBackgroundsUrls(this.userId)
  }

  async getBackgroundNames() {
    // Takes what follows the last slash and undoes its encoding: "backgrounds/my%20cat.jpg" gives
    // "my cat.jpg".
    return (await this.getBackgroundsUrls()).map(url => decodeURIComponent(url.slice(url.lastIndexOf('/') + 1)))
  }

  /** The shell tells only the addresses of pictures; a video lies beside its own. */
  getBackgroundUrl(filename: string) {
    // Puts the encoded name in place of the last part of the first picture's address:
    // "backgrounds/a.jpg" and "clip one.mp4" give "backgrounds/clip%20one.mp4". Without any
    // picture the answer is undefined. The encoding also turns a dollar sign into %24, which
    // replace would otherwise read as a pattern.
    return ask([filename], undefined, async () =>
      (await this.getBackgroundsUrls()).at(0)?.replace(/[^/]*$/, encodeURIComponent(filename)),
    )
  }

  deleteBackground(filename: string) {
    return ask([filename], undefined, () => files.deleteBackground(this.userId, filename))
  }

  writeFile(dir: string, hash: string, blob: Blob) {
    // The blob is read inside the request, so a refused name costs no copy of its bytes.
    return this.writeUserFile(dir, hash, [], async () =>
      files.writeFile(this.userId, dir, hash, await blob.arrayBuffer()),
    )
  }

  getFileUrl(dir: string, hash: string) {
    return ask([dir, hash], undefined, () => files.getFileUrl(this.userId, dir, hash))
  }

  getFilePath(dir: string, hash: string) {
    return ask([dir, hash], undefined, () => files.getFilePath(this.userId, dir, hash))
  }

  getExpectedFilePath(dir: string, hash: string) {
    return ask([dir, hash], undefined, () => files.getExpectedFilePath(this.userId, dir, hash))
  }

  deleteFile(dir: string, ...hashes: string[]) {
    // The names are tried together: one refused hash means that none of the files is deleted.
    return ask([dir, ...hashes], undefined, async () => {
      const names = hashes.flatMap(hash => [hash, `${hash}${THUMB_SUFFIX}`])
      await Promise.all(names.map(name => files.deleteFile(this.userId, dir, name)))
      await files.deleteEmptyDir(this.userId, dir)
    })
  }

  async isFileExist(dir: string, hash: string) {
    // Presence is judged by whether the shell gives an address, so a refused name counts as a
    // missing file.
    return !!(await this.getFileUrl(dir, hash))
  }

  writeSegment(hash: string, segment: number, data: ArrayBuffer) {
    // Not awaited: the digest goes on beside the writing, and getSegmentsHash asks for its
    // outcome.
    void digestSegment(this.getDigestName(hash), segment, data)
    return this.lateWrites.watch(
      write([hash, segment], () => files.writeSegment(this.userId, hash, segment, data)),
      () => this.deleteSegments(hash),
    )
  }

  getSegmentsHash(hash: string, size: number) {
    // Rests on the bytes handed to writeSegment, not on stored files read again. Both methods must
    // therefore build the name with getDigestName.
    return endDigest(this.getDigestName(hash), size)
  }

  /** Several users of this device may get files of one name at once, of which one may be forged. */
  private getDigestName(hash: string) {
    return `${this.userId}/${hash}`
  }

  composeSegments(hash: string, dir: string) {
    return this.writeUserFile(dir, hash, [], () => files.composeSegments(this.userId, hash, dir))
  }

  getSegmentsCount(hash: string) {
    return ask([hash], 0, () => files.getSegmentsCount(this.userId, hash))
  }

  deleteSegments(hash: string) {
    return ask([hash], undefined, () => files.deleteSegments(this.userId, hash))
  }

  copyEditorFileToUserFiles(name: string, targetDir: string, targetHash: string) {
    // The editor file's name is passed along to be tried like the target's. The undo deletes the
    // target and leaves the editor file.
    return this.writeUserFile(targetDir, targetHash, [name], () =>
      files.copyEditorFileToUserFiles(this.userId, name, targetDir, targetHash),
    )
  }

  /** Belongs to the browser's road: here the editor writes chunks only. */
  async writeEditorFile() {
    return ''
  }

  writeEditorFileChunk(name: string, blob: Blob, firstChunk: boolean) {
    return this.lateWrites.watch(
      write([name], async () => files.writeEditorFileChunk(this.userId, name, await blob.arrayBuffer(), firstChunk)),
      () => this.deleteEditorFile(name),
    )
  }

  getEditorFileUrl(name: string) {
    return ask([name], undefined, () => files.getEditorFileUrl(this.userId, name))
  }

  async getEditorFile(name: string) {
    return blobOf(await ask([name], null, () => files.getEditorFile(this.userId, name)))
  }

  getEditorFileNames() {
    return files.getEditorFileNames(this.userId)
  }

  deleteEditorFile(name: string) {
    return ask([name], undefined, () => files.deleteEditorFile(this.userId, name))
  }

  /** The shell says nothing of a file that can't be deleted, such as one that another program has open. */
  async deleteUserDir() {
    // First, so that writes still under way are dealt with before the folders are read.
    this.lateWrites.end()
    const { userId } = this
    let left = 0
    for (const [folder, remove] of USER_FOLDERS) {
      // A function because each folder is read twice: once for what to delete, once for what is
      // still there.
      const read = () => listBelow(files.getDirContent, undefined, userId, ...folder.split('/'))
      // A removal that rejects ends the whole deletion with its error. One that fails silently
      // shows in the count below.
      await Promise.all(workSideBySide(await read(), SIDE_BY_SIDE, entry => remove(userId, entry)))
      // Of five entries with one held open by another program, one remains here and the text below
      // tells of it.
      left += (await read()).length
    }
    return left ? `${left} files or folders could not be deleted` : ''
  }

  private writeUserFile(dir: string, hash: string, names: string[], request: () => Promise<string | undefined>) {
    // The names are further ones to try besides dir and hash; they play no part in the undo.
    return this.lateWrites.watch(write([dir, hash, ...names], request), () => this.deleteFile(dir, hash))
  }

  static getDirContent(path?: string): Promise<DirContentEntry[]> {
    return files.getDirContent(path)
  }

  static createAppDir() {
    return files.createAppDir()
  }

  static createUserDir(userId: string) {
    return files.createUserDir(userId)
  }

  static cleanOldGuests(userId?: string) {
    // Runs on without the caller, and a failure is dropped.
    files.cleanOldGuests(userId).catch(() => undefined)
  }

  static getDeviceIdHaystack() {
    return desktopApi.getDeviceIdHaystack()
  }

  static saveDeviceIdHaystack(haystack: string) {
    return desktopApi.saveDeviceIdHaystack(haystack)
  }
}
