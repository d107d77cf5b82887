/*
 * Checks the choice of a language from a browser's tag: the first entry in the order of `Language`
 * whose code or region matches wins.
 */
import { expect, it } from 'vitest'
import { detectLanguage } from './languages'

// German stands before Italian and lists CH, so `it-CH` gives `de`; `DE_de` has no hyphen to split
// at and matches nothing.
it.each([
  ['ar-SA', 'ar'],
  ['ar-EG', 'ar'],
  ['ar', 'ar'],
  ['es-AR', 'es'],
  ['en-IN', 'en'],
  ['de-AT', 'de'],
  ['DE_de', 'en'],
  ['fr-CA', 'en'], // English stands first and lists the region
  ['it-CH', 'de'],
  ['gsw-CH', 'de'],
  ['be-BY', 'ru'],
  ['zh-Hant-SG', 'en'],
  ['ca-ES', 'en'],
  ['zh-CN', 'en'],
  ['', 'en'],
])('language of %s', (locale, expected) => {
  expect(detectLanguage(locale)).toBe(expected)
})

it('an unknown language gives the fallback', () => {
  expect(detectLanguage('zh-CN', null)).toBeNull()
})
