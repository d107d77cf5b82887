/*
 * Checks that pixels and words in inline styles become points, while points, `em` and the sizes in
 * tiles stay.
 */
import { expect, test } from 'vitest'
import { convertFontSizesToPt } from './font-sizes'

test.each([
  ['16px', '12pt'],
  ['13px', '9.75pt'],
  ['large', '14pt'],
  ['12pt', '12pt'],
  ['1em', '1em'],
  ['16px !important', '12pt !important'],
])('text of %s has %s on every device', (size, expected) => {
  // Reads up to a semicolon or quote, so `!important` is compared too.
  const read = (html: string) => /font-size: ([^;"]+)/.exec(html)?.[1]
  expect(read(convertFontSizesToPt(`<p><span style="color: red; font-size: ${size}">a</span></p>`))).toBe(expected)
})

test('tiles keep the sizes that they are drawn with', () => {
  const tile = '<span class="fileGridContainer"><span style="font-size: 11px">a</span></span>'
  expect(convertFontSizesToPt(tile)).toBe(tile)
})
