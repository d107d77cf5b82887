import { translate } from 'src/core/language/i18n'
import { Language } from 'src/core/language/languages'
import { hugerte } from './component'

type Load = () => Promise<unknown>

/** The component brings English. For the others: its name of the language, its texts, and its help on keys. */
const PACKS: Readonly<Partial<Record<Language, readonly [code: string, texts: Load, help: Load]>>> = {
  [Language.De]: ['de', () => import('tinymce-i18n/langs6/de'), () => import('hugerte/plugins/help/js/i18n/keynav/de')],
  [Language.Ru]: ['ru', () => import('tinymce-i18n/langs6/ru'), () => import('hugerte/plugins/help/js/i18n/keynav/ru')],
  [Language.Fr]: [
    'fr_FR',
    () => import('tinymce-i18n/langs6/fr_FR'),
    () => import('hugerte/plugins/help/js/i18n/keynav/fr_FR'),
  ],
  [Language.Es]: ['es', () => import('tinymce-i18n/langs6/es'), () => import('hugerte/plugins/help/js/i18n/keynav/es')],
  [Language.It]: ['it', () => import('tinymce-i18n/langs6/it'), () => import('hugerte/plugins/help/js/i18n/keynav/it')],
  [Language.Ja]: ['ja', () => import('tinymce-i18n/langs6/ja'), () => import('hugerte/plugins/help/js/i18n/keynav/ja')],
  [Language.Pt]: [
    'pt_PT',
    () => import('tinymce-i18n/langs6/pt_BR'),
    () => import('hugerte/plugins/help/js/i18n/keynav/pt_PT'),
  ],
  [Language.Tr]: ['tr', () => import('tinymce-i18n/langs6/tr'), () => import('hugerte/plugins/help/js/i18n/keynav/tr')],
  [Language.Ar]: ['ar', () => import('tinymce-i18n/langs6/ar'), () => import('hugerte/plugins/help/js/i18n/keynav/ar')],
}

/** There is no pack of its own for Portugal. */
const RENAMED: Readonly<Record<string, string>> = { pt_BR: 'pt_PT' }

// The packs were made for the component's forerunner, and call it by that name.
Object.assign(globalThis, {
  tinymce: {
    addI18n: (code: string, texts: Record<string, string>) => hugerte.addI18n(RENAMED[code] ?? code, texts),
  },
})

async function loadPack(language: Language): Promise<string> {
  const [code, ...loads] = PACKS[language] ?? ['en']
  try {
    await Promise.all(loads.map(load => load()))
    return code
  } catch (error) {
    console.warn('The field speaks English: its texts could not be fetched', error)
    return 'en'
  }
}

/** Answers the component's name of the language. */
export async function loadFieldLanguage(language: Language): Promise<string> {
  const code = await loadPack(language)
  // The packs lack it, and "Block P" says nothing to anybody.
  hugerte.addI18n(code, { 'Block {0}': translate('buttons.paragraph') })
  return code
}
