/*
 * Checks decodeDicomText against raw bytes, the character set the file claims and the text
 * expected back. Rows cover sets named properly, misspelt, unknown or left out, and escape
 * sequences that switch sets inside one text.
 */
import { expect, test } from 'vitest'
import { decodeDicomText } from './dicom-text'

/**
 * Makes one byte per letter, so it suits only codes up to 0xff; higher ones would wrap round,
 * hence TextEncoder in the UTF-8 rows.
 */
const latin = (text: string) => Uint8Array.from(text, letter => letter.charCodeAt(0))

// "Müller" survives a wrong UTF-8 claim because \xfc cannot occur in UTF-8, so the strict decoder
// throws and latin1 takes over.
test.each([
  ['Cyrillic', 'ISO_IR 144', latin('\xbb\xee\xdace\xdc\xd1yp\xd3'), 'Люкceмбypг'],
  ['Arabic', 'ISO_IR 127', latin('\xe2\xc8\xc7\xe6\xea^\xe4\xe6\xd2\xc7\xd1'), 'قباني^لنزار'],
  ['Turkish', 'ISO_IR 148', latin('\xddnan^\xdeule G\xfcle\xe7'), 'İnan^Şule Güleç'],
  ['any letters', 'ISO_IR 192', new TextEncoder().encode('Şükrü^山田'), 'Şükrü^山田'],
  [
    'Japanese with changes of the set',
    '\\ISO 2022 IR 87',
    latin('Yamada^Tarou=\x1b$B;3ED\x1b(B^\x1b$BB@O:\x1b(B'),
    'Yamada^Tarou=山田^太郎',
  ],
  [
    'Japanese that begins in half-width letters',
    'ISO 2022 IR 13\\ISO 2022 IR 87',
    latin('\xd4\xcf\xc0\xde^\xc0\xdb\xb3=\x1b$B;3ED\x1b(J^\x1b$BB@O:\x1b(J'),
    'ﾔﾏﾀﾞ^ﾀﾛｳ=山田^太郎',
  ],
  ['a set that was not named', '', latin('\x1b$B;3ED\x1b(B'), '山田'],
  ['Korean', '\\ISO 2022 IR 149', latin('Hong=\x1b$)C\xfb\xf3^\x1b$)C\xd1\xce'), 'Hong=洪^吉'],
  ['Chinese', 'GB18030', latin('\xcd\xf5^\xd0\xa1\xb6\xab'), '王^小东'],
  ['a misspelt set', 'ISO-IR 144', latin('\xbb\xee'), 'Лю'],
  ['a set that goes on and on', `ISO${' '.repeat(200_000)}O`, latin('M\xfcller'), 'Müller'],
  ['an unknown set', 'KLINGON', latin('M\xfcller'), 'Müller'],
  ['no set, western letters', '', latin('M\xfcller'), 'Müller'],
  ['no set, UTF-8', '', new TextEncoder().encode('Şule'), 'Şule'],
  ['UTF-8 that is none', 'ISO_IR 192', latin('M\xfcller'), 'Müller'],
])('%s', (_, characterSet, bytes, text) => {
  expect(decodeDicomText(bytes, characterSet, 'PN')).toBe(text)
})
