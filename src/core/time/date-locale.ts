/*
 * Loads the date-fns locale of the chosen language on demand and makes it the library's default.
 * Until dates are needed, a chosen language is only remembered; preparing dates loads it, and
 * later choices load at once.
 */
import type { Locale } from 'date-fns'
import { Language } from '../language/languages'

/**
 * Functions, not promises: a locale is imported only when its entry is called.
 */
const LOCALES: Record<Language, () => Promise<Locale>> = {
  [Language.En]: async () => (await import('date-fns/locale/en-US')).enUS,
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

let wanted = Language.En
let isNeeded = false

async function apply(): Promise<void> {
  // Held across the await, because the shared choice may change meanwhile: if German is still
  // loading when French is chosen, the German call finds another language wanted and sets nothing.
  const language = wanted
  const [{ setDefaultOptions }, locale] = await Promise.all([import('date-fns/setDefaultOptions'), LOCALES[language]()])
  if (language === wanted) setDefaultOptions({ locale }) // of overlapping calls the last one holds
}

/** Makes a language the default of all date formatting. */
export async function setDateLocale(language: Language): Promise<void> {
  wanted = language
  if (isNeeded) await apply()
}

/** Before the first date is shown: the sign-in form has none. */
export async function prepareDates(): Promise<void> {
  if (!isNeeded) await apply()
  isNeeded = true
}
