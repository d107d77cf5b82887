/** What the page that searches archives keeps in the browser's storage, most of it as `{"value": …}`. */
export enum QidoStorageKey {
  DicomFormFields = 'DicomFormFields',
  Title = 'Title',
  Logo = 'Logo',
  DicomGridFieldsOrder = 'DicomGridFieldsOrder',
  PacsServers = 'PacsServers',
  ActivePacsId = 'ActivePacsId',
  LogoConfiguredOnce = 'LogoConfiguredOnce',
  TitleConfiguredOnce = 'TitleConfiguredOnce',
}

/** Like the page itself, takes what can't be read for nothing: it must not keep anybody from signing out. */
function read(storage: Storage, key: QidoStorageKey): Record<string, unknown> {
  try {
    const stored = JSON.parse(storage.getItem(key) ?? '{}') as { value?: Record<string, unknown> } | null
    return stored?.value ?? {}
  } catch {
    return {}
  }
}

function omit(storage: Storage, key: QidoStorageKey, names: readonly string[]) {
  const value = read(storage, key)
  const kept = Object.fromEntries(Object.entries(value).filter(([name]) => !names.includes(name)))
  if (Object.keys(kept).length < Object.keys(value).length) storage.setItem(key, JSON.stringify({ value: kept }))
}

/** The patients whom somebody has looked for; their archives stay. */
export function forgetPatients(userId: string) {
  for (const storage of [localStorage, sessionStorage]) {
    const archives = read(storage, QidoStorageKey.PacsServers)[userId] as { id: string }[] | undefined
    omit(
      storage,
      QidoStorageKey.DicomFormFields,
      (archives ?? []).map(({ id }) => id),
    )
  }
}

/** The logins to a hospital's archives; who comes back finds the archives themselves. */
export function forgetLogins(userId: string) {
  for (const storage of [localStorage, sessionStorage]) {
    const ofUsers = read(storage, QidoStorageKey.PacsServers)
    const archives = ofUsers[userId]
    if (!Array.isArray(archives)) continue
    const value = { ...ofUsers, [userId]: archives.map(archive => ({ ...archive, username: '', password: '' })) }
    storage.setItem(QidoStorageKey.PacsServers, JSON.stringify({ value }))
  }
}

/** Of somebody who won't come back: their archives, and the patients whom they looked for there. */
export function forgetSearches(userId: string) {
  forgetPatients(userId)
  for (const storage of [localStorage, sessionStorage]) {
    omit(storage, QidoStorageKey.PacsServers, [userId])
    omit(storage, QidoStorageKey.ActivePacsId, [userId])
  }
}
