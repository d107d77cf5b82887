/*
 * Checks line breaking with a measure that counts letters, so that a width of 7 means seven of
 * them.
 */
import { expect, test } from 'vitest'
import { wrapText } from './wrap-text'

// Blanks at the end take no room: "a b c d " has eight letters and still fits.
test.each([
  ['Dear Tomas, please come', ['Dear ', 'Tomas, ', 'please ', 'come']],
  ['a b c d e f', ['a b c d ', 'e f']],
  ['one\r\n\r\ntwo', ['one', '', 'two']],
  ['acetylsalicylic', ['acetyls', 'alicyli', 'c']],
  ['患者様の検査結果です', ['患者様の検査結', '果です']],
  ['1\n2\n3\n4\n5\n6', ['1', '2', '3', '4']],
])('%j becomes lines of seven letters', (text, lines) => {
  expect(wrapText(text, 7, 4, line => line.length)).toEqual(lines)
})
