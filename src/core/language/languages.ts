/** The order is that of every table and search. */
export enum Language {
  En = 'en',
  De = 'de',
  Ru = 'ru',
  Fr = 'fr',
  Es = 'es',
  It = 'it',
  Ja = 'ja',
  Pt = 'pt',
  Tr = 'tr',
  Ar = 'ar',
}

type LanguageEntry = {
  name: string
  /** For formatting dates: names of months and days, first day of the week. */
  locale: string
  flagCode: string
  /** Regions where the language is assumed. Several languages may claim one; the first wins. */
  subCodes: readonly string[]
}

function entry(name: string, locale: string, flagCode: string, subCodes: string): LanguageEntry {
  return { name, locale, flagCode, subCodes: subCodes.split(' ') }
}

export const LANGUAGES: Readonly<Record<Language, LanguageEntry>> = {
  [Language.En]: entry('English', 'en-US', 'US', 'US GB CA AU NZ IE ZA IN PH SG'),
  [Language.De]: entry('Deutsch', 'de', 'DE', 'AT CH LU BE LI'),
  [Language.Ru]: entry('Русский', 'ru', 'RU', 'BY KZ KG MD'),
  [Language.Fr]: entry('Français', 'fr', 'FR', 'CA CH BE LU MC CD CI SN CM MG CG NE ML TG GA BF GN'),
  [Language.Es]: entry('Español', 'es', 'ES', 'MX AR CO CL PE VE EC GT CU DO HN PY SV NI CR PA UY BO GQ'),
  [Language.It]: entry('Italiano', 'it', 'IT', 'CH SM VA'),
  [Language.Ja]: entry('日本語', 'ja', 'JP', 'JP'),
  [Language.Pt]: entry('Português', 'pt', 'PT', 'BR AO MZ GW CV ST GQ TL'),
  [Language.Tr]: entry('Türkçe', 'tr', 'TR', 'CY'),
  [Language.Ar]: entry('العربية', 'ar', 'SA', 'AE EG IQ DZ MA TN LY SD YE SY LB KW OM QA BH JO PS MR TD DJ'),
}

export const LANGUAGE_OPTIONS = Object.values(Language).map(value => ({
  label: LANGUAGES[value].name,
  value,
  flagCode: LANGUAGES[value].flagCode,
}))

/** The interface language for a browser's language tag, by its language or else its region. */
export function detectLanguage(locale: string): Language
export function detectLanguage<T>(locale: string, fallback: T): Language | T
export function detectLanguage(locale: string, fallback: unknown = Language.En): unknown {
  const [language, ...regions] = locale.toLowerCase().split('-')
  const matches = (code: Language) =>
    code === language || LANGUAGES[code].subCodes.some(region => regions.includes(region.toLowerCase()))
  return Object.values(Language).find(matches) ?? fallback
}
