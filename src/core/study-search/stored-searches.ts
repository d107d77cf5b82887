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

function omit(storage: Storage, key: QidoStorageKey, names: readonly string[]): Record<string, unknown> {
  const stored = JSON.parse(storage.getItem(key) ?? '{}') as { value?: Record<string, unknown> } | null
  const value = stored?.value ?? {}
  const kept = Object.fromEntries(Object.entries(value).filter(([name]) => !names.includes(name)))
  if (Object.keys(kept).length < Object.keys(value).length) storage.setItem(key, JSON.stringify({ value: kept }))
  return value
}

/** Of somebody who won't come back: their archives, and the patients whom they looked for there. */
export function forgetSearches(userId: string) {
  for (const storage of [localStorage, sessionStorage]) {
    const archives = omit(storage, QidoStorageKey.PacsServers, [userId])[userId] as { id: string }[] | undefined
    omit(storage, QidoStorageKey.ActivePacsId, [userId])
    omit(
      storage,
      QidoStorageKey.DicomFormFields,
      (archives ?? []).map(({ id }) => id),
    )
  }
}
