/*
 * Checks that serialising drops the characters XML forbids and keeps all others.
 */
import { expect, it } from 'vitest'
import { toXml } from './xml'

it('what no drawing may hold is left out: signs that nobody sees, and halves of letters', () => {
  const text = document.createElement('b')
  text.textContent = 'so\uFFFEme\x02thing \uD83D 5 → 10 mg 👍\n'
  expect(toXml(text)).toContain('>something  5 → 10 mg 👍\n</b>')
})
