import { i18n } from '../language/i18n'
import { COUNTRIES, COUNTRIES_BY_CODE, getPlaceLabel } from './places'

type CountryOption = { label: string; alias: string; flagCode: string; value: string }

/** Keeps the result until the interface language changes. */
export function inInterfaceLanguage<T>(create: (language: string) => T): () => T {
  let latest: { language: string; value: T } | undefined
  return () => {
    const { language } = i18n
    if (latest?.language !== language) latest = { language, value: create(language) }
    return latest.value
  }
}

const getNames = inInterfaceLanguage(
  language => new Intl.DisplayNames([language], { type: 'region', style: 'short', fallback: 'none' }),
)

/** What a country is called in the interface language. */
export function nameCountry(code: string): string | undefined {
  const place = COUNTRIES_BY_CODE[code]
  return /^[A-Z]{2}$/.test(code) ? (getNames().of(code) ?? place?.name) || place?.native_name : undefined
}

const codes = new Map(
  COUNTRIES.flatMap(country => {
    const names = [country.code, country.name, country.native_name, getPlaceLabel(country)]
    return names.filter(Boolean).map(name => [name, country.code] as const)
  }),
)

/** Records and servers name countries by code, in English or in two languages at once; any other text stays. */
export const translateCountry = (name: string): string => nameCountry(codes.get(name) ?? '') ?? name

/** In the order of the interface language; each is found by its English and its own name too. */
export const listCountryOptions = inInterfaceLanguage((language): readonly CountryOption[] => {
  const { compare } = new Intl.Collator(language)
  return COUNTRIES.map(country => ({
    label: nameCountry(country.code)!,
    alias: getPlaceLabel(country),
    flagCode: country.code,
    value: country.code,
  })).sort((a, b) => compare(a.label, b.label))
})
