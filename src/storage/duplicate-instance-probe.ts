const PROBE_TIMEOUT_MS = 5000
const LOCK_NAME = 'quorl-instance'
/** Where the file plugin keeps its files in a browser. */
const FILES_DATABASE = 'Disc'

/** Finds out whether this browser already runs the app in another tab. */
export class DuplicateInstanceProbe {
  /**
   * True when this tab may run: it holds the one lock, and the files of the last run are gone. The lock comes first, so
   * that a second tab deletes nothing.
   */
  static async isOnlyInstance(): Promise<boolean> {
    return (await DuplicateInstanceProbe.takeLock()) && (await DuplicateInstanceProbe.deleteDb())
  }

  /** Held until the page goes. */
  private static takeLock(): Promise<boolean> {
    if (!navigator.locks) return Promise.resolve(true)
    return new Promise(resolve => {
      navigator.locks
        .request(LOCK_NAME, { ifAvailable: true }, lock => {
          resolve(lock !== null)
          return lock ? new Promise(() => undefined) : undefined
        })
        .catch(() => resolve(true))
    })
  }

  static deleteDb(): Promise<boolean> {
    return DuplicateInstanceProbe.request(() => indexedDB.deleteDatabase(FILES_DATABASE))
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
