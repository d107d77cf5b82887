/*
 * Tables of names and addresses with the answer expected for each, for two checks on text that
 * comes from outside.
 */
import { expect, test } from 'vitest'
import { isOpenableUrl } from './external-url'
import { isPathPart } from './path-part'

// Dots are refused when nothing else is there, device names when a dot or the end follows:
// "Console.txt" passes, "COM1.txt" does not.
test.each([
  ['1.2.840.10008', true],
  ['Befund 12:30?.pdf', true],
  ['..a', true],
  ['Console.txt', true],
  ['', false],
  ['.', false],
  ['..', false],
  ['...', false],
  ['a/b', false],
  ['a\\b', false],
  ['/etc', false],
  ['a\0', false],
  ['a\nb', false],
  ['nul', false],
  ['COM1.txt', false],
])('%j names one entry of a directory: %s', (name, expected) => expect(isPathPart(name)).toBe(expected))

// The URL parser lowers the scheme's case and drops leading blanks and line breaks, so the
// disguised script address is still recognised by its protocol.
test.each([
  ['https://example.org/a?b#c', true],
  ['HTTP://example.org', true],
  ['mailto:a@example.org', true],
  ['tel:+49123', true],
  ['javascript:alert(1)', false],
  [' java\nscript:alert(1)', false],
  ['file:///etc/passwd', false],
  ['data:text/html,x', false],
  ['smb://host/share', false],
  ['example.org', false],
  ['', false],
])('%j may be opened outside: %s', (address, expected) => expect(isOpenableUrl(address)).toBe(expected))
