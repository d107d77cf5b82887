/*
 * Covers the two questions behind a text preview: whether a MIME type counts as text, whatever its
 * case and parameters, and which text a file's bytes give.
 */
import { expect, it } from 'vitest'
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

// A letter cut off at the end is dropped without giving up UTF-8; null stands for bytes that are
// no text.
it.each<[string, number[], string | null]>([
  ['UTF-8', [0x47, 0x72, 0xc3, 0xb6, 0xc3, 0x9f, 0x65], 'Größe'],
  ['UTF-8 that ends within a letter', [0x47, 0x72, 0xc3], 'Gr'],
  ['UTF-8 with a mark', [0xef, 0xbb, 0xbf, 0x61], 'a'],
  ['an old Windows file', [0x47, 0x72, 0xf6, 0xdf, 0x65], 'Größe'],
  ['UTF-16', [0xff, 0xfe, 0xf6, 0x00], 'ö'],
  ['UTF-16, the other way round', [0xfe, 0xff, 0x00, 0xf6], 'ö'],
  ['a program', [0x7f, 0x45, 0x4c, 0x46, 0x00], null],
])('%s is read', (_, bytes, expected) => {
  expect(decodeText(new Uint8Array(bytes))).toBe(expected)
})
