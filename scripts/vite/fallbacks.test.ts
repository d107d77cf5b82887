/*
 * Checks which polyfills `findFallbacks` picks for small pieces of code, and which names it gives
 * to test for.
 */
import { expect, test } from 'vitest'
import { findFallbacks } from './fallbacks.ts'

// `at` has three possible owners, so three files come; `needs` keeps only what browsers got last.
test.each([
  ['list.at(-1)', ['array/at.js', 'string/at.js', 'typed-array/at.js'], ['Array.prototype.at']],
  [
    'list.at(-1);URL.canParse(a)',
    ['array/at.js', 'string/at.js', 'typed-array/at.js', 'url-can-parse.ts'],
    ['URL.canParse'],
  ],
  ['crypto.randomUUID()', ['crypto-random-uuid.ts'], ['Crypto.prototype.randomUUID']],
  ['structuredClone(a)', ['structured-clone.js'], ['structuredClone']],
  ['mine.canParse(a);list.push(a)', [], []],
])('the oldest browsers get for %s what they lack', (code, files, needs) => {
  const found = findFallbacks(code)
  expect(found.files.map(file => file.replace(/.*(actual|fallbacks)\//, ''))).toEqual(files)
  expect(found.needs).toEqual(needs)
})
