import type { Locale } from 'date-fns'
import { enUS } from 'date-fns/locale/en-US'
import { setDefaultOptions } from 'date-fns/setDefaultOptions'
import { Language } from './languages'

const LOCALES: Record<Language, () => Promise<Locale>> = {
  [Language.En]: async () => enUS, // date-fns brings it along
  [Language.De]: async () => (await import('date-fns/locale/de')).de,
  [Language.Ru]: async () => (await import('date-fns/locale/ru')).ru,
  [Language.Fr]: async () => (await import('date-fns/locale/fr')).fr,
  [Language.Es]: async () => (await import('date-fns/locale/es')).es,
  [Language.It]: async () => (await import('date-fns/locale/it')).it,
  [Language.Ja]: async () => (await import('date-fns/locale/ja')).ja,
  [Language.Pt]: async () => (await import('date-fns/locale/pt')).pt,
  [Language.Tr]: async () => (await import('date-fns/locale/tr')).tr,
  [Language.Ar]: async () => (await import('date-fns/locale/ar')).ar,
}

let latest: Language | undefined

/** Makes a language the default of all date formatting. Of overlapping calls the last one holds. */
export async function setDateLocale(language: Language): Promise<void> {
  latest = language
  const locale = await LOCALES[language]()
  if (latest === language) setDefaultOptions({ locale })
}
