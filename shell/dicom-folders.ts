/*
 * Watches and lists two inboxes, copies the app's files to an outbox and deletes inbox files, all
 * below a folder that must have been picked. Each handler that touches files there goes through
 * the check of the chosen folders first. Watchers are the only state: starting one replaces its
 * predecessor for the same inbox, and closing ends them all.
 */
import { access, constants, mkdir, readdir, stat } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, resolve } from 'node:path'
import type { ShellEvents } from 'src/core/desktop/desktop-channels'
import { errorText, orNothing } from 'src/core/failures/failures'
import { joinPath } from 'src/core/addresses/path-part'
import type { Handlers } from './channels'
import { type ChosenFolders, isInside } from './chosen-folders'
import { type Disk, inTurn } from './disk'
import { freeName } from './save-files'
import { REST_MS, watchFolder } from './watch-folder'

type Options = {
  folders: ChosenFolders
  disk: Disk
  /** Only the app's own files go to the outbox. */
  appFiles: string
  emit: <E extends keyof ShellEvents>(event: E, payload: ShellEvents[E]) => void
}

/**
 * A mode that joins several rights with | needs all of them to be granted.
 */
const isAllowed = async (path: string, mode: number) => !(await errorText(() => access(path, mode)))

/**
 * The folders through which the app exchanges files with other medical software: two inboxes and an outbox below a
 * folder that the person has picked.
 */
export function createDicomFolders({ folders, disk, appFiles, emit }: Options) {
  // Keyed by the resolved path of the inbox; the value ends the watching.
  const watchers = new Map<string, () => void>()

  const stop = (inbox: string, path: string) => {
    // Must come out the same as the folder in start, which joins the resolved path with the inbox,
    // or the watcher isn't found. Without a watcher there, stopping does nothing.
    const key = join(resolve(path), inbox)
    watchers.get(key)?.()
    watchers.delete(key)
  }

  const start = async (inbox: 'InboxAuto' | 'InboxManual', path: string) => {
    const pathExist = await isAllowed(path, constants.F_OK)
    const hasPermission = pathExist && (await isAllowed(path, constants.R_OK | constants.W_OK))
    // A missing folder or missing rights are told by the two flags; a reachable folder that nobody
    // picked throws in the next step.
    if (!hasPermission) return { pathExist, hasPermission }
    const folder = join(await folders.check(path), inbox)
    await mkdir(folder, { recursive: true })
    // Otherwise a second start would overwrite the entry and leave the first watcher running with
    // nothing left to end it.
    stop(inbox, path)
    watchers.set(
      folder,
      watchFolder(
        folder,
        (fileName, found) => emit(`AddDicomBridge${inbox}File`, { fileName, path: found }),
        message => emit(`DicomBridge${inbox}WatcherError`, { message }),
      ),
    )
    return { pathExist, hasPermission }
  }

  const list = async (inbox: string, location: string) => {
    const folder = join(await folders.check(location), inbox)
    await mkdir(folder, { recursive: true })
    const entries = await readdir(folder, { withFileTypes: true })
    const found = entries.map(async entry => {
      const path = join(folder, entry.name)
      // An entry that vanished since the listing gets Infinity, counts as too recent and is left
      // out.
      const { mtimeMs = Infinity } = (await orNothing(() => stat(path))) ?? {}
      // What is still being written is reported when it is complete.
      return mtimeMs > Date.now() - REST_MS ? [] : { name: entry.name, path, isDir: entry.isDirectory() }
    })
    return (await Promise.all(found)).flat()
  }

  /** The path itself when it names a file of an inbox. */
  const checkInboxFile = async (path: string) => {
    const folder = dirname(resolve(path))
    // For /data/InboxAuto/a.dcm the folder is InboxAuto and /data is what must have been picked; a
    // file one level deeper is refused. The given path is tested for being absolute, because
    // resolve would make any path so.
    if (!isAbsolute(path) || !['InboxAuto', 'InboxManual'].includes(basename(folder))) {
      throw new Error('Not a file of an inbox')
    }
    await folders.check(dirname(folder))
    return resolve(path)
  }

  const handlers = {
    RequestSelectFolderDialog: async () => {
      const path = await folders.choose()
      return path === undefined
        ? undefined
        : { path, hasPermission: await isAllowed(path, constants.R_OK | constants.W_OK) }
    },
    StartDicomBridgeInboxAutoWatcher: ({ path }) => start('InboxAuto', path),
    StopDicomBridgeInboxAutoWatcher: ({ path }) => stop('InboxAuto', path),
    StartDicomBridgeInboxManualWatcher: ({ path }) => start('InboxManual', path),
    StopDicomBridgeInboxManualWatcher: ({ path }) => stop('InboxManual', path),
    GetDicomBridgeInboxAutoDirContent: ({ dicomBridgeStorageLocation }) =>
      list('InboxAuto', dicomBridgeStorageLocation),
    GetDicomBridgeInboxManualDirContent: ({ dicomBridgeStorageLocation }) =>
      list('InboxManual', dicomBridgeStorageLocation),
    DicomBridgeCopyFileToOutboxAuto: ({ filePath, fileName, dicomBridgeStorageLocation }) =>
      errorText(async () => {
        const location = await folders.check(dicomBridgeStorageLocation)
        if (!isInside(appFiles, resolve(filePath))) throw new Error('Not a file of the app')
        const outbox = join(location, 'OutboxAuto')
        joinPath(outbox, fileName) // refuses a name that leaves the folder
        // One after the other: two images of the same name would take the same free one.
        await inTurn(outbox, async () => {
          // The outbox may not exist yet; the copy creates it.
          const taken = (await orNothing(() => readdir(outbox))) ?? []
          // In lower case, since A.dcm and a.dcm are the same file on a disk that ignores case.
          const name = freeName(fileName, new Set(taken.map(other => other.toLowerCase())))
          // The draft is built in the picked folder, as a rename can't cross disks. The copy waits
          // its turn under the target's path, not the outbox's, so it doesn't wait for the turn it
          // runs in.
          await disk.copy(resolve(filePath), joinPath(outbox, name), location)
        })
      }),
    // A refused path comes back as text like any other failure. A file that is already gone counts
    // as deleted.
    DeleteFileByAbsolutePath: ({ path }) => errorText(async () => disk.remove(await checkInboxFile(path))),
  } satisfies Partial<Handlers>

  return {
    handlers,
    checkInboxFile,
    close() {
      for (const end of watchers.values()) end()
    },
  }
}
