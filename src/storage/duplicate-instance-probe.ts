import { receivedFiles } from './received-files'

const PROBE_TIMEOUT_MS = 5000
/** A page that is just being reloaded may let go a moment later. */
const LOCK_TRIES = 10
const LOCK_PAUSE_MS = 100
const LOCK_NAME = 'quorl-instance'
/** Where the file plugin keeps its files in a browser. The databases live in memory there. */
const FILES_DATABASE = 'Disc'

/** Finds out whether this browser already runs the app in another tab. */
export class DuplicateInstanceProbe {
  /**
   * True when this tab may run: it holds the one lock until the page goes, and the files of the last run are gone. The
   * lock comes first, so that a second tab deletes nothing.
   */
  static isOnlyInstance(): Promise<boolean> {
    if (!navigator.locks) return DuplicateInstanceProbe.deleteDb()
    return new Promise(resolve => {
      // Asked again and again for a plain yes or no: on a busy computer silence says nothing about other tabs.
      const ask = (triesLeft: number) => {
        navigator.locks
          .request(LOCK_NAME, { ifAvailable: true }, async lock => {
            if (!lock && triesLeft > 0) return void setTimeout(ask, LOCK_PAUSE_MS, triesLeft - 1)
            const isAlone = lock !== null && (await DuplicateInstanceProbe.deleteDb())
            resolve(isAlone)
            if (isAlone) await new Promise(() => undefined)
          })
          .catch(() => resolve(false))
      }
      ask(LOCK_TRIES)
    })
  }

  static async deleteDb(): Promise<boolean> {
    const isDeleted = await DuplicateInstanceProbe.request(() => indexedDB.deleteDatabase(FILES_DATABASE))
    if (isDeleted) await receivedFiles.deleteAll()
    return isDeleted
  }

  /**
   * Who closes the tab leaves nothing to the next user of the browser, which carries out what a page asks for as it goes.
   * Only after a crash the next start has to do it.
   */
  static async deleteAtEnd(): Promise<void> {
    const deleteReceived = await receivedFiles.prepareEnd()
    addEventListener('pagehide', ({ persisted }) => {
      if (persisted) return // it may be shown again
      indexedDB.deleteDatabase(FILES_DATABASE)
      deleteReceived?.()
    })
  }

  /** True when the request succeeds; false when it fails, is blocked or says nothing in time. */
  static request(open: () => IDBOpenDBRequest): Promise<boolean> {
    return new Promise(resolve => {
      const timer = setTimeout(() => resolve(false), PROBE_TIMEOUT_MS)
      const settle = (result: boolean) => () => {
        clearTimeout(timer)
        resolve(result)
      }
      try {
        const request = open()
        request.onsuccess = settle(true)
        request.onerror = settle(false)
        request.onblocked = settle(false)
      } catch {
        settle(false)()
      }
    })
  }
}
