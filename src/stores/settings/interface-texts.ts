import { isRecord } from 'src/core/validation/is-record'
import { i18n, type Texts } from 'src/core/language/i18n'
import { Language } from 'src/core/language/languages'
import { within } from 'src/core/plugins/http'
import { fetchPart } from 'src/core/loading/program-parts'
import { TEXTS_VERSION } from '../../texts/version'
import type { SettingsDocument, Translations } from './settings-files'

const TIMEOUT_MS = 15_000

const ALL = import.meta.glob<string>('../../texts/*.json', { query: '?url', import: 'default', eager: true })
/** Only what the first page says. */
const FIRST = import.meta.glob<string>('../../texts/*.json', { query: '?start', import: 'default', eager: true })

const fetchBuiltIn = (addresses: Record<string, string>, language: Language) =>
  fetchPart(() =>
    within(TIMEOUT_MS, async signal => {
      const response = await fetch(addresses[`../../texts/${language}.json`], { signal })
      if (!response.ok) throw new Error(`Texts: status ${response.status}`)
      return (await response.json()) as Texts
    }),
  )

const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

/**
 * Text by text: a file that lacks one, or holds nothing or something else in its place, changes nothing there. What only
 * the file has is for what the back end alone names, such as a new economic sector.
 */
export function layOver(texts: Texts, newer: unknown): Texts {
  if (!isRecord(newer)) return texts
  const entries = Object.entries(texts).map(([name, text]) => {
    const other = Object.hasOwn(newer, name) ? newer[name] : undefined
    if (typeof text !== 'string') return [name, layOver(text, other)]
    return [name, isText(other) ? other : text]
  })
  const added = Object.entries(newer)
    .filter(([name, value]) => !Object.hasOwn(texts, name) && (isText(value) || isRecord(value)))
    .map(([name, value]) => [name, isText(value) ? value : layOver({}, value)])
  return Object.fromEntries([...entries, ...added])
}

/** The texts that the interface shows: those built into the app, under those of a translations file. */
export class InterfaceTexts {
  private readonly builtIn = new Map<Language, Texts>()
  private translations: Translations = {}

  /** Fetches what the first page says. */
  async begin(language: Language): Promise<void> {
    const texts = await fetchBuiltIn(FIRST, language)
    if (!this.builtIn.has(language)) i18n.setTexts(language, layOver(texts, this.translations[language]), false)
  }

  /** Fetches the built-in texts of a language unless they are there. */
  async load(language: Language): Promise<void> {
    if (this.builtIn.has(language)) return
    this.builtIn.set(language, await fetchBuiltIn(ALL, language))
    this.show(language)
  }

  /** All that ship with the app, for the languages that nobody has asked for yet. */
  addBuiltIn(translations: Translations) {
    for (const language of Object.values(Language)) {
      const texts = translations[language]
      if (!texts || this.builtIn.has(language)) continue
      this.builtIn.set(language, texts as Texts)
      this.show(language)
    }
  }

  /** Lays a translations file over the built-in texts, unless those are newer. */
  apply({ version, data }: SettingsDocument<Translations>) {
    if (version < TEXTS_VERSION) return
    this.translations = data
    for (const language of this.builtIn.keys()) this.show(language)
  }

  private show(language: Language) {
    const texts = layOver(this.builtIn.get(language)!, this.translations[language])
    i18n.setTexts(language, texts)
  }
}
