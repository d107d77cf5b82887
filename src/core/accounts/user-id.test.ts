/*
 * Checks the Verhoeff check digit against known results and against the typing errors it is meant
 * to reveal, then the rules on length and digits that an id must meet as well.
 */
import { expect, it } from 'vitest'
import { appendCheckDigit, isVerhoeffValid, validateUserId } from './user-id'

it('check digits follow the published scheme', () => {
  expect(appendCheckDigit('236')).toBe('2363')
  expect(appendCheckDigit('12345')).toBe('123451')
  expect(appendCheckDigit('142857')).toBe('1428570')
})

// Fifteen digits plus the check digit make the 16 of a user id.
it('every single wrong digit and every swap of neighbours is noticed', () => {
  const id = appendCheckDigit('482913057716024')
  expect(validateUserId(id)).toBe(true)
  for (let i = 0; i < id.length; i++) {
    for (let digit = 0; digit < 10; digit++) {
      const changed = id.slice(0, i) + digit + id.slice(i + 1)
      // One of the ten digits is the original, and that one must stay valid.
      expect(isVerhoeffValid(changed)).toBe(changed === id)
    }
    const swapped = id.slice(0, i) + (id[i + 1] ?? '') + id[i] + id.slice(i + 2)
    // Equal neighbours, and the last position with nothing after it, leave the id unchanged and
    // thus valid.
    expect(isVerhoeffValid(swapped)).toBe(swapped === id)
  }
})

// The row with a blank has 15 digits and so the right length; it fails because of the character.
it.each([
  ['a guest id', appendCheckDigit('4829130577160241234'), true],
  ['17 digits', appendCheckDigit('4829130577160241'), false],
  ['no digits', 'abcdefghijklmnop', false],
  ['blanks between', `${appendCheckDigit('48291305771602').slice(0, 15)} `, false],
  ['nothing', '', false],
])('%s: %s', (_, id, valid) => expect(validateUserId(id)).toBe(valid))
