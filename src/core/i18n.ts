import { createInstance } from 'i18next'
import type english from '../texts/en.json'

type KeysOf<T> = {
  [K in keyof T & string]: T[K] extends string ? K : `${K}.${KeysOf<T[K]>}`
}[keyof T & string]

/** The place of a text in the files of texts. */
export type TextKey = KeysOf<typeof english>
/** What follows `Start` and an underscore, for keys that are put together. */
export type KeyUnder<Start extends string> = TextKey extends infer K
  ? K extends `${Start}_${infer Rest}`
    ? Rest
    : never
  : never

/** The interface's texts. Bundles are added when the settings store has loaded them. */
export const i18n = createInstance()

i18n
  .init({
    lng: 'en',
    fallbackLng: 'en',
    // Plain texts of servers and exceptions pass through here too and must come back unchanged.
    nsSeparator: false,
    returnObjects: false,
    resources: {},
    interpolation: { prefix: '%{', suffix: '}', escapeValue: false },
    showSupportNotice: false,
  } as Parameters<typeof i18n.init>[0])
  .catch(() => undefined)

/** The text of a key in the current language. */
export const translate = (key: TextKey, options?: Record<string, unknown>): string => translateText(key, options)

/** For what may be a key or a plain text, such as a server's message, which comes back as it is. */
export function translateText(key: string, options?: Record<string, unknown>): string {
  if (!i18n.exists(key, options)) return key
  const text = i18n.t(key, options)
  return typeof text === 'string' && !text.includes(`(${i18n.language})' returned an object`) ? text : key
}
