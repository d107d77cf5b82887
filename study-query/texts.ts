import { createAtom } from 'mobx'
import { i18n, type KeysOf, type Texts, translateText } from 'src/core/language/i18n'
import { Language } from 'src/core/language/languages'
import english from './texts/en.json'

const files = import.meta.glob<Texts>('./texts/*.json', { import: 'default' })

const atom = createAtom('Texts')
i18n.setTexts(Language.En, english)
i18n.subscribe(() => atom.reportChanged())

export type QidoTextKey = KeysOf<typeof english>

/** The text of a key in the current language; components that observe follow it. */
export function t(key: QidoTextKey, options?: Record<string, unknown>): string {
  atom.reportObserved()
  return translateText(key, options)
}

let wanted = Language.En
let loading: Promise<void> = Promise.resolve()

/** The texts of the last language that was asked for are there, or won't come. */
export const textsLoaded = () => loading

/** What has no text yet is English until the others are there. */
export function loadTexts(language: Language) {
  wanted = language
  loading = load(language)
}

async function load(language: Language) {
  if (language !== Language.En) {
    const texts = await files[`./texts/${language}.json`]().catch(error => {
      console.error(`The texts for ${language} have not arrived`, error)
      return {}
    })
    i18n.setTexts(language, texts)
  }
  if (language === wanted) i18n.changeLanguage(language)
}
