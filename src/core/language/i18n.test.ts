/*
 * Checks the lookup of texts, the insertion of names and the formats of sizes against the one
 * shared `i18n` object. What a test sets there stays for the next, so the first two tests set the
 * texts they read, and the last puts the language back to English.
 */
import { expect, test } from 'vitest'
import { describeFileSize } from '../media/file-size'
import { i18n, labelled, translateText } from './i18n'

test('a text that is still to come shows nothing; a plain text stays what it is', () => {
  const show = () => ['buttons.login', 'buttons.quit', 'Server says: no.', 'flash'].map(key => translateText(key))
  // `false` marks English as unfinished: `buttons.quit` has the shape of a key and shows nothing,
  // while `flash` has no dot and comes back as it is.
  i18n.setTexts('en', { buttons: { login: 'Log in' } }, false)
  expect(show()).toEqual(['Log in', '', 'Server says: no.', 'flash'])
  i18n.setTexts('en', { buttons: { login: 'Log in', quit: 'Quit' } })
  expect(show()).toEqual(['Log in', 'Quit', 'Server says: no.', 'flash'])
  expect(translateText('buttons.unknown')).toBe('buttons.unknown')
})

test('a name keeps its own direction within a text, and an address in markup stays as it is', () => {
  i18n.setTexts('en', {
    gone: '“%{name}” has gone (%{count})',
    lost: 'ضاع %{name}',
    link: '<a href="%{name}">رابط</a>',
  })
  const show = (key: string, name: string) => translateText(key, { name, count: 2 })
  expect(show('gone', '1.2.dcm')).toBe('“1.2.dcm” has gone (2)')
  // Right-to-left letters in the name, as here, or in the text, as in the next case, bring the
  // isolating marks; a `<` in the text keeps them away.
  expect(show('gone', 'أشعة.dcm')).toBe('“\u2068أشعة.dcm\u2069” has gone (2)')
  expect(show('lost', '1.2.dcm')).toBe('ضاع \u20681.2.dcm\u2069')
  expect(show('link', 'https://quorl.app')).toBe('<a href="https://quorl.app">رابط</a>')
})

test.each([
  ['en', '1.5\u00a0MB', 'Zoom: 50%'],
  ['de', '1,5\u00a0MB', 'Zoom: 50%'],
  ['fr', '1,5\u00a0Mo', 'Zoom\u00a0: 50%'],
  ['ru', '1,5\u00a0МБ', 'Zoom: 50%'],
])('sizes and colons are written as people write them in %s', (language, size, zoom) => {
  i18n.changeLanguage(language)
  expect([describeFileSize(1.5 * 1024 ** 2), labelled('Zoom', '50%')]).toEqual([size, zoom])
  i18n.changeLanguage('en')
})
