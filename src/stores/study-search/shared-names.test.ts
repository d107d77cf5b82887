/*
 * Checks sharesName with pairs of an account's name and a name from a study: case, accents and
 * order may differ, but a shared title, particle or initial is not enough.
 */
import { expect, it } from 'vitest'
import { sharesName } from './shared-names'

it.each([
  ['Hanna Weber', 'WEBER, H', true],
  ['Hanna Müller-Weiß', 'Mueller, Hanna', true],
  ['Hanna Müller', 'MULLER', true],
  ['Işıl Yıldız', 'YILDIZ, ISIL', true],
  ['Søren Błąd', 'BLAD', true],
  ['Анна Иванова', 'Иванова, Анна', true],
  ['Dr. Clara Moreau', 'Dr Weber, Hanna', false],
  ['Jan de Boer', 'de Jong, Piet', false],
  ['H. Moreau', 'Weber, H.', false],
  ['Clara Moreau', '', false],
])('%s may be meant by "%s": %s', (account, named, isMeant) => {
  // Splits at the last space only: "Jan de Boer" becomes "Jan de" and "Boer".
  const [firstName, name] = account.split(/ (?=\S+$)/)
  expect(sharesName({ id: '1', updatedAt: 0, accountType: 0 as never, firstName, name }, named)).toBe(isMeant)
})
