/*
 * Checks what translateText gives for keys and for plain texts, while the English texts are set
 * twice.
 */
import { expect, test } from 'vitest'
import { i18n, translateText } from './i18n'

test('a text that is still to come shows nothing; a plain text stays what it is', () => {
  // "Server says: no." holds a colon and dots, "flash" neither; as no keys, both must come back
  // unchanged.
  const show = () => ['buttons.login', 'buttons.quit', 'Server says: no.', 'flash'].map(key => translateText(key))
  i18n.setTexts('en', { buttons: { login: 'Log in' } }, false)
  expect(show()).toEqual(['Log in', '', 'Server says: no.', 'flash'])
  i18n.setTexts('en', { buttons: { login: 'Log in', quit: 'Quit' } })
  expect(show()).toEqual(['Log in', 'Quit', 'Server says: no.', 'flash'])
  expect(translateText('buttons.unknown')).toBe('buttons.unknown')
})
