/*
 * Checks which MIME types count as readable text, and how bytes become letters when nobody names
 * their encoding. The cases go through the choices of `decodeText` in turn: a mark at the start, a
 * zero byte, strict UTF-8, then the old encoding of the current language. The last group therefore
 * switches the language.
 */
import { expect, it, onTestFinished } from 'vitest'
import { i18n } from '../language/i18n'
import { decodeText, isTextPreviewMime } from './text-preview'

it.each([
  ['text/plain', true],
  ['Text/Plain; charset=utf-8', true],
  ['application/json', true],
  ['text/x-c++', true],
  ['application/msword', false],
  ['application/pdf', false],
])('%s is a text: %s', (type, expected) => {
  expect(isTextPreviewMime(type)).toBe(expected)
})

it.each<[string, number[], string | null]>([
  ['UTF-8', [0x47, 0x72, 0xc3, 0xb6, 0xc3, 0x9f, 0x65], 'Größe'],
  ['UTF-8 that ends within a letter', [0x47, 0x72, 0xc3], 'Gr'],
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0x61], 'a'],
  ['an old Windows file', [0x47, 0x72, 0xf6, 0xdf, 0x65], 'Größe'],
  ['UTF-16', [0xff, 0xfe, 0xf6, 0x00], 'ö'],
  ['UTF-16, the other way round', [0xfe, 0xff, 0x00, 0xf6], 'ö'],
  ['a dose whose letters a sign turns around', [0xe2, 0x80, 0xae, 0x35, 0x32, 0x20, 0x6d, 0x67], '52 mg'],
  ['a program', [0x7f, 0x45, 0x4c, 0x46, 0x00], null],
])('%s is read', (_, bytes, expected) => {
  expect(decodeText(new Uint8Array(bytes))).toBe(expected)
})

/** As programs without Unicode wrote them, in hexadecimal. */
it.each([
  ['ru', 'cfe0f6e8e5edf23a203130', 'Пациент: 10'],
  ['ru', '482e2070796c6f726920eee1ed2e2c2056ece0eaf1', 'H. pylori обн., Vмакс'],
  ['tr', '446ff0756d20de6972696e', 'Doğum Şirin'],
  ['ar', 'c7e1e3d1edd63a203130', 'المريض: 10'],
  ['ja', '8ab38ed2816a31308367', '患者）10ト'],
  ['ja', '8ab38ed281', '患者'],
  ['ru', '4772f6df652c206c696e6b73', 'Größe, links'],
  ['ar', '736368f66e2c2061727465726961', 'schön, arteria'],
  ['ja', '4772f6df65', 'Größe'],
])('where people read %s, the old file %s is read', (language, bytes, expected) => {
  // The language is shared state, so it is put back even when the expectation fails; otherwise
  // later cases would run in this one.
  const { language: before } = i18n
  onTestFinished(() => i18n.changeLanguage(before))
  i18n.changeLanguage(language)
  // In Russian, `Größe` first reads as `GrцЯe`: one of one foreign words mixes scripts, so the
  // Western encoding wins. With `обн` and `Vмакс` it is one of two, no majority, and the Russian
  // reading stays.
  expect(decodeText(Buffer.from(bytes, 'hex'))).toBe(expected)
})
