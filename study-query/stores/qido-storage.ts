import { QidoStorageKey } from 'src/core/study-search/stored-searches'

let isWeb = false
const getStorage = () => (isWeb ? sessionStorage : localStorage)

/** A full store must not break what somebody is doing: it holds for this run, and the console says why. */
function write(key: QidoStorageKey, text: string) {
  try {
    getStorage().setItem(key, text)
  } catch (error) {
    console.error(`${key} could not be stored`, error)
  }
}

/** What the page remembers: in a browser until the tab is closed, in the apps for good. The host says which it is. */
export const QidoStorage = {
  get isWeb() {
    return isWeb
  },

  /** Takes along what was written before the host had said so. The origin's other entries are the app's. */
  setIsWeb(flag: boolean) {
    if (flag) {
      for (const key of Object.values(QidoStorageKey)) {
        const text = localStorage.getItem(key)
        if (text === null) continue
        sessionStorage.setItem(key, text)
        localStorage.removeItem(key)
      }
    }
    isWeb = flag
  },

  setValue: (key: QidoStorageKey, value: unknown) => write(key, JSON.stringify({ value })),

  /** An empty text when there is nothing that can be read. */
  getValue(key: QidoStorageKey): unknown {
    try {
      return (JSON.parse(getStorage().getItem(key) || '{}') as { value?: unknown } | null)?.value ?? ''
    } catch {
      return ''
    }
  },

  setBase64: (key: QidoStorageKey, text: string) => write(key, text),

  getBase64: (key: QidoStorageKey) => getStorage().getItem(key),
}
