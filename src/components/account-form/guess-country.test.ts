/*
 * The first language with a two-letter region in capitals decides; an unknown region or none gives
 * an empty string.
 */
import { expect, it } from 'vitest'
import { guessCountry } from './guess-country'

it.each([
  [['de', 'de-AT', 'en-US'], 'AT'],
  [['zh-Hant-TW'], 'TW'],
  [['en-US-posix'], 'US'],
  [['C', 'en-001', 'xx-ZZ'], ''],
  [[], ''],
])('people who read %j live in "%s"', (languages, country) => {
  expect(guessCountry(languages)).toBe(country)
})
