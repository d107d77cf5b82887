import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'
import { Language } from '../src/core/language/languages.ts'
import { TEXTS_VERSION } from '../src/texts/version.ts'

const PATH = 'localSettings/vtranslate.json'

const readTexts = (language: Language): unknown =>
  JSON.parse(readFileSync(join(import.meta.dirname, `../src/texts/${language}.json`), 'utf8'))

/** The texts of all languages in one, as apps fetch and store them. */
export const readTranslationsFile = () => ({
  version: TEXTS_VERSION,
  data: Object.fromEntries(Object.values(Language).map(language => [language, readTexts(language)])),
})

/** Serves that file while somebody edits the texts, and puts it into the built app. */
export const translationsFile = (): Plugin => ({
  name: 'translations-file',
  configureServer({ middlewares }) {
    middlewares.use(`/${PATH}`, (_, response) => {
      response.setHeader('Content-Type', 'application/json')
      response.end(JSON.stringify(readTranslationsFile()))
    })
  },
  generateBundle() {
    this.emitFile({ type: 'asset', fileName: PATH, source: JSON.stringify(readTranslationsFile()) })
  },
})
