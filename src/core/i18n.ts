import { createInstance } from 'i18next'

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

/** The text of a key in the current language; a text that is no key comes back as it is. */
export function translate(key: string, options?: Record<string, unknown>): string {
  if (!i18n.exists(key, options)) return key
  const text = i18n.t(key, options)
  return typeof text === 'string' && !text.includes(`(${i18n.language})' returned an object`) ? text : key
}
