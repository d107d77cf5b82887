import type english from '../../texts/en.json'

export type KeysOf<T> = {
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

export type Texts = { [name: string]: string | Texts }

const FALLBACK = 'en'

/** The interface's texts. The settings store adds them as it loads them. */
class Translations {
  language = FALLBACK
  private readonly bundles = new Map<string, Texts>()
  /** Languages with more texts to come. */
  private readonly begun = new Set<string>()
  private readonly listeners = new Set<() => void>()

  /** In place of what was there for the language. */
  setTexts(language: string, texts: Texts, isWhole = true) {
    this.bundles.set(language, texts)
    if (isWhole) this.begun.delete(language)
    else this.begun.add(language)
    this.tell()
  }

  changeLanguage(language: string) {
    this.language = language
    this.tell()
  }

  /** Undefined for what is no key, such as a server's message. */
  find(key: string): string | undefined {
    for (const language of [this.language, FALLBACK]) {
      let found: string | Texts | undefined = this.bundles.get(language)
      for (const name of key.split('.')) {
        found = typeof found === 'object' && Object.hasOwn(found, name) ? found[name] : undefined
      }
      if (typeof found === 'string') return found
    }
    return undefined
  }

  /** Whether the text of this key is still on its way. */
  isComing = (key: string): boolean => this.begun.has(this.language) && /^[a-z_]+(\.\w+)+$/.test(key)

  /** Calls back whenever texts or language change. */
  subscribe(listener: () => void) {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  private tell() {
    for (const listener of this.listeners) listener()
  }
}

export const i18n = new Translations()

/** The text of a key in the current language. */
export const translate = (key: TextKey, options?: Record<string, unknown>): string => translateText(key, options)

/** What comes before a value, or before what it stands above: `Zoom: 50%`. */
export const labelled = (label: string, value?: string | number): string =>
  `${label}${i18n.language === 'fr' ? '\u00a0:' : ':'}${value === undefined ? '' : ` ${value}`}`

const RIGHT_TO_LEFT = /[\p{Script=Arabic}\p{Script=Hebrew}]/u

/** A name keeps its own direction, and turns nothing of the text around it. Addresses in markup stay as they are. */
const isolate = (value: unknown, text: string) =>
  typeof value === 'string' && !text.includes('<') && (RIGHT_TO_LEFT.test(value) || RIGHT_TO_LEFT.test(text))
    ? `\u2068${value}\u2069`
    : `${(value ?? '') as string}`

/** For what may be a key or a plain text, such as a server's message, which comes back as it is. */
export function translateText(key: string, options?: Record<string, unknown>): string {
  const text = i18n.find(key)
  if (text === undefined) return i18n.isComing(key) ? '' : key
  return text.replace(/%\{(\w+)\}/g, (_, name: string) => isolate(options?.[name], text))
}
