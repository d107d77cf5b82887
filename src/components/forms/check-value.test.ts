/*
 * Runs `checkValue` over real rules and compares its verdict: true for a good value, a message key
 * for a bad one, false for a bad one whose rule has no words.
 */
import { expect, it } from 'vitest'
import { checkValue } from './check-value'
import { FORM_RULES } from './form-rules'

const { firstName, title, password, deviceName, spokenLanguages, admins } = FORM_RULES
const { required: _, ...optionalTitle } = title

// `' x '` shrinks to one character and misses the title's two, while `'sevenxx '` keeps its blank
// and reaches the password's eight.
it.each([
  ['only blanks, where a text is asked for', firstName, '   ', 'forms.errors.first_name_blank'],
  ['only blanks, where none is', optionalTitle, '  ', true],
  ['a text that is too short without its blanks', optionalTitle, ' x ', 'forms.errors.title_short'],
  ['a long one with blanks around it', firstName, ` ${'x'.repeat(128)} `, true],
  ['a password with blanks', password, 'ab    cd', true],
  ['a password of seven letters and a blank', password, 'sevenxx ', true],
  ['a fault without words', deviceName, 'x', false],
  ['nothing chosen', spokenLanguages, [], 'forms.errors.spoken_languages_blank'],
  ['somebody chosen', admins, [{}], true],
])('%s', (_name, rules, value, verdict) => {
  expect(checkValue(rules, value)).toBe(verdict)
})
