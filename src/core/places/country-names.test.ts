/*
 * Checks that country names and their sort order follow the interface language, and that text
 * naming no country comes back unchanged. The cases switch the language of the shared i18n object,
 * which makes the cached names and options be created anew.
 */
import { afterAll, expect, it } from 'vitest'
import { listCountryOptions, nameCountry, translateCountry } from './country-names'
import { i18n } from '../language/i18n'
import { COUNTRIES, getCountryName } from './places'

afterAll(() => i18n.changeLanguage('en'))

it.each([
  ['en', 'Austria', 'Germany', 'Afghanistan'],
  ['de', 'Österreich', 'Deutschland', 'Afghanistan'],
  ['ja', 'オーストリア', 'ドイツ', 'アイスランド'],
  ['ar', 'النمسا', 'ألمانيا', 'آيسلندا'],
])('%s: countries are named and sorted in the interface language', (language, austria, germany, first) => {
  i18n.changeLanguage(language)
  // getCountryName('DE') gives "Germany (Deutschland)", a label that translateCountry must lead
  // back to DE.
  expect([nameCountry('AT'), translateCountry(getCountryName('DE')!), translateCountry('DE')]).toEqual([
    austria,
    germany,
    germany,
  ])
  const options = listCountryOptions()
  expect([options.length, options[0].label]).toEqual([COUNTRIES.length, first])
  expect(options.filter(({ label }) => !label)).toEqual([])
})

it('what names no country stays as it is', () => {
  expect(['Atlantis', '', 'constructor'].map(translateCountry)).toEqual(['Atlantis', '', 'constructor'])
  // "de" fails the pattern for two capital letters; "XX" passes it but has no name.
  expect(['XX', 'de', 'constructor'].map(nameCountry)).toEqual([undefined, undefined, undefined])
})
