/*
 * Turns the page's file requests into work on files below `root`. Each handler builds its path
 * with one of the small path functions, then changes files through `disk` or reads them directly.
 * Changes that report back run inside `errorText`, while reads and removals that may find nothing
 * run inside `orNothing`. `CreateUserDir` comes first for a user, since listing the backgrounds
 * expects their folder to exist.
 */
import { access, mkdir, readdir, readFile, rmdir, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { isBackgroundPicture } from 'src/core/media/background-files'
import { errorText, orNothing } from 'src/core/failures/failures'
import { joinPath } from 'src/core/addresses/path-part'
import { orderSegments } from 'src/core/bytes/segments'
import { isGuestId } from 'src/core/accounts/user-id'
import type { Handlers } from './channels'
import { isInside } from './chosen-folders'
import { type Disk, inTurn } from './disk'
import type { FileAddresses } from './file-addresses'

/**
 * Made with `recursive`, so 'temp/segments' brings 'temp' along.
 */
const USER_DIRS = ['avatars', 'localAvatars', 'backgrounds', 'files', 'temp/segments', 'temp/editorFiles']

type MessageFile = { userId: string; dir: string; hash: string }
type Avatar = { userId: string; local: boolean; avatarUserId: string }
type DicomFile = { userId: string; patientId: string; studyId: string; seriesId: string; id: string }

/** Everything that the app keeps in files, below `root`. Every name is checked here again. */
export function createUserFiles({ root, disk, addresses }: { root: string; disk: Disk; addresses: FileAddresses }) {
  // For user `u`, dir `d` and hash `h` this gives `root/u/files/d/h`.
  const messageFile = ({ userId, dir, hash }: MessageFile) => joinPath(root, userId, 'files', dir, hash)
  const background = (userId: string, name: string) => joinPath(root, userId, 'backgrounds', name)
  const segments = (userId: string, hash: string) => joinPath(root, userId, 'temp', 'segments', hash)
  // The number of names decides what is meant: none for the folder itself, one for a file or a
  // patient's folder, four for a DICOM file.
  const editorFile = (userId: string, ...names: string[]) => joinPath(root, userId, 'temp', 'editorFiles', ...names)
  const dicomFile = ({ userId, patientId, studyId, seriesId, id }: DicomFile) =>
    editorFile(userId, patientId, studyId, seriesId, id)
  // The trailing blank belongs to the name.
  const avatar = ({ userId, local, avatarUserId }: Avatar) =>
    `${joinPath(root, userId, local ? 'localAvatars' : 'avatars', avatarUserId)} `
  const haystack = join(root, 'qdids')

  // Takes a function instead of a path, so that an error while building the path ends in the same
  // `orNothing` as one from the removal.
  const remove = async (path: () => string) => {
    await orNothing(async () => disk.remove(path()))
  }
  const addressOf = (path: () => string) =>
    orNothing(async () => {
      // Throws when the file is missing, so a missing file gets no address.
      await access(path())
      return addresses.addressOf(path())
    })

  const handlers = {
    GetDeviceIdHaystack: () => orNothing(() => readFile(haystack, 'utf8')),
    SaveDeviceIdHaystack: ({ haystack: text }) => disk.write(haystack, text),

    CreateAppDir: async () => {
      await mkdir(root, { recursive: true })
    },
    CreateUserDir: async ({ userId }) => {
      const path = joinPath(root, userId)
      // After a removal that may still be going on.
      await inTurn(path, async () => {
        for (const name of USER_DIRS) await mkdir(join(path, name), { recursive: true })
      })
    },
    CleanOldGuests: async ({ userId }) => {
      const names = userId === undefined ? await readdir(root) : [userId]
      // The filter also applies to a single given id: an id that is no guest's removes nothing.
      await Promise.all(names.filter(isGuestId).map(name => remove(() => joinPath(root, name))))
    },

    WriteAvatar: ({ data, ...key }) => errorText(async () => disk.write(avatar(key), data)),
    RemoveAvatar: key => errorText(async () => disk.remove(avatar(key))),
    // Hands out the stored text itself, where backgrounds get an address.
    GetAvatarUrl: key => orNothing(async () => readFile(avatar(key), 'utf8')),

    WriteBackground: ({ userId, filename, data }) =>
      errorText(async () => disk.write(background(userId, filename), data)),
    GetBackgroundsUrls: async ({ userId }) => {
      const names = await readdir(joinPath(root, userId, 'backgrounds'))
      return names.filter(isBackgroundPicture).map(name => addresses.addressOf(background(userId, name)))
    },
    DeleteBackground: ({ userId, filename }) => remove(() => background(userId, filename)),

    WriteFile: ({ data, ...key }) => errorText(async () => disk.write(messageFile(key), data)),
    DeleteFile: key => remove(() => messageFile(key)),
    DeleteEmptyDir: async ({ userId, dir }) => {
      // Without `recursive`, `rmdir` fails on a folder that still has content, so its files stay.
      await orNothing(async () => rmdir(joinPath(root, userId, 'files', dir)))
    },
    GetFileUrl: key => addressOf(() => messageFile(key)),
    GetFilePath: key =>
      orNothing(async () => {
        await access(messageFile(key))
        return resolve(messageFile(key))
      }),
    // Doesn't look whether the file exists, unlike `GetFilePath`.
    GetExpectedFilePath: key => resolve(messageFile(key)),

    WriteSegment: ({ userId, hash, segment, data }) =>
      errorText(async () => disk.write(joinPath(segments(userId, hash), segment), data)),
    ComposeSegments: ({ userId, hash, dir }) =>
      errorText(async () => {
        const source = segments(userId, hash)
        // The folder's listing needn't follow the order of the segments: sorted as text, "10"
        // comes before "2".
        const names = orderSegments(await readdir(source))
        await disk.join(
          names.map(name => joinPath(source, name)),
          messageFile({ userId, dir, hash }),
        )
        // Reached only after the join has succeeded, so a failed one keeps its segments for
        // another try. A removal that fails doesn't turn the finished file into an error.
        await remove(() => source)
      }),
    // A folder that can't be read counts as 0 segments.
    GetSegmentsCount: async ({ userId, hash }) =>
      (await orNothing(async () => readdir(segments(userId, hash))))?.length ?? 0,
    DeleteSegments: ({ userId, hash }) => remove(() => segments(userId, hash)),

    CopyEditorFileToUserFiles: ({ userId, name, targetDir, targetHash }) =>
      errorText(async () =>
        disk.copy(editorFile(userId, name), messageFile({ userId, dir: targetDir, hash: targetHash })),
      ),
    // The first chunk replaces an older file of that name and later ones are appended, so chunks
    // have to come in order.
    WriteEditorFileChunk: ({ userId, name, data, firstChunk }) =>
      errorText(async () => disk[firstChunk ? 'write' : 'append'](editorFile(userId, name), data)),
    WriteEditorDicomFile: ({ data, ...key }) => errorText(async () => disk.write(dicomFile(key), data)),
    DeleteEditorFile: ({ userId, name }) => remove(() => editorFile(userId, name)),
    // Takes all studies and series of the patient along, as they lie below this folder.
    DeleteEditorDicomDir: ({ userId, patientId }) => remove(() => editorFile(userId, patientId)),
    GetEditorFileUrl: ({ userId, name }) => addressOf(() => editorFile(userId, name)),
    GetEditorFile: ({ userId, name }) => orNothing(async () => readFile(editorFile(userId, name))),
    GetEditorFileNames: async ({ userId }) => {
      const entries = await orNothing(async () => readdir(editorFile(userId), { withFileTypes: true }))
      // Leaves out the patients' DICOM folders, which lie beside the files.
      return (entries ?? []).filter(entry => entry.isFile()).map(entry => entry.name)
    },
    GetEditorDicomFile: key => orNothing(async () => readFile(dicomFile(key))),

    GetDirContent: async ({ path }) => {
      // An absolute `path` replaces `root` here and ".." climbs out of it, so the result needs the
      // check below. With 'u/files' it is `root/u/files`; without a path it is `root` itself,
      // which the first comparison lets through.
      const directory = resolve(root, path ?? '')
      if (directory !== resolve(root) && !isInside(root, directory)) throw new Error('Not a directory of the app')
      const entries = await readdir(directory, { withFileTypes: true })
      return Promise.all(
        entries.map(async entry => {
          const [isDir, entryPath] = [entry.isDirectory(), join(directory, entry.name)]
          // A file that vanishes after the listing gets no size, instead of failing the whole
          // answer.
          const size = isDir ? undefined : (await orNothing(() => stat(entryPath)))?.size
          return { name: entry.name, path: entryPath, isDir, size }
        }),
      )
    },
  } satisfies Partial<Handlers>

  // `messageFile` goes out too, so that other handlers find a message's file by the same rule.
  return { handlers, messageFile }
}
