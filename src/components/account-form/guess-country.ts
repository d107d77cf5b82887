import { COUNTRIES } from 'src/core/places/places'

/** The country that the browser's language belongs to: most people need not choose it. */
export function guessCountry(languages: readonly string[] = navigator.languages): string {
  const code = languages.map(language => /-([A-Z]{2})\b/.exec(language)?.[1]).find(Boolean)
  return COUNTRIES.some(country => country.code === code) ? code! : ''
}
