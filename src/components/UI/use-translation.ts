import { useSyncExternalStore } from 'react'
import { i18n, translate } from 'src/core/i18n'

export type Translate = (key: string, options?: Record<string, unknown>) => string

const listeners = new Set<() => void>()
const create = (): Translate => (key, options) => translate(key, options)
let current = create()

function renew() {
  // A new function, so that memoised parts notice the change too.
  current = create()
  for (const listener of listeners) listener()
}
i18n.on('languageChanged', renew)
i18n.store.on('added', renew)

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** The texts of the current language; the component renders again when the language or its texts change. */
export const useTranslation = (): Translate => useSyncExternalStore(subscribe, () => current)
