import { useSyncExternalStore } from 'react'
import { i18n, type TextKey, translateText } from 'src/core/language/i18n'

type Say<Text extends string> = (text: Text, options?: Record<string, unknown>) => string

/** `text` also takes what is no key, such as a server's message or a name in a list, and gives it back as it is. */
export type Translate = Say<TextKey> & { text: Say<string> }

const listeners = new Set<() => void>()
const create = (): Translate =>
  Object.assign<Say<TextKey>, { text: Say<string> }>((key, options) => translateText(key, options), {
    text: translateText,
  })
let current = create()

function renew() {
  // A new function, so that memoised parts notice the change too.
  current = create()
  for (const listener of listeners) listener()
}
i18n.subscribe(renew)

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** The texts of the current language; the component renders again when the language or its texts change. */
export const useTranslation = (): Translate => useSyncExternalStore(subscribe, () => current)
