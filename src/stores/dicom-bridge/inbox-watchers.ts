import { BaseStore } from 'src/core/base/base-store'
import { describeException } from 'src/core/failures/describe-exception'
import type { DesktopApi } from 'src/core/desktop/desktop-api'
import { KeyedQueue } from 'src/core/concurrency/keyed-queue'
import { isSystemFile } from './file-names'
import type { InboxFile } from './inbox-import'

type InboxType = InboxFile['type']

const CALLS = {
  InboxAuto: {
    start: 'startDicomBridgeInboxAutoWatcher',
    stop: 'stopDicomBridgeInboxAutoWatcher',
    list: 'getDicomBridgeInboxAutoDirContent',
  },
  InboxManual: {
    start: 'startDicomBridgeInboxManualWatcher',
    stop: 'stopDicomBridgeInboxManualWatcher',
    list: 'getDicomBridgeInboxManualDirContent',
  },
} as const

/** The shell has one watcher for each inbox, whoever is signed in: of several users the active one's holds. */
const watched = new Map<InboxType, { owner: object; folder: string }>()
const queue = new KeyedQueue()

/** In a folder, or no longer. What is asked last holds, however long the shell takes. True when it watches anew. */
export function watchInbox(shell: DesktopApi, owner: object, type: InboxType, folder: string | null): Promise<boolean> {
  return queue.run(type, async () => {
    const before = watched.get(type)
    if (!folder && before?.owner !== owner) return false // somebody else's by now
    try {
      if (before) await shell[CALLS[type].stop](before.folder)
      watched.delete(type)
      if (!folder) return false
      const state = await shell[CALLS[type].start](folder)
      if (!state) return false
      if (state.pathExist && state.hasPermission) {
        watched.set(type, { owner, folder })
        return true
      }
      const reason = state.pathExist ? 'permission' : 'not_found'
      BaseStore.emitError({ message: `flash.errors.dicom_bridge_location_${reason}` })
    } catch (error) {
      BaseStore.emitError(describeException(error))
    }
    return false
  })
}

export async function listInbox(shell: DesktopApi, type: InboxType, folder: string): Promise<InboxFile[]> {
  const entries = await shell[CALLS[type].list](folder)
  return entries.flatMap(({ name, path, isDir }) => (isDir || isSystemFile(name) ? [] : { type, fileName: name, path }))
}
