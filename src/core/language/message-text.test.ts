/*
 * Checks how a key and its values become one text and are read back, where numbers return as
 * strings.
 */
import { expect, it } from 'vitest'
import { composeMessage, parseMessage } from './message-text'

it.each([
  ['forms.errors.email_blank', {}, 'forms.errors.email_blank'],
  ['forms.errors.length', { count: 10, min: 2 }, 'forms.errors.length?count=10&min=2'],
])('writes %s with %j', (key, options, text) => expect(composeMessage(key, options)).toBe(text))

// In the last case the second `=` and the second `?` each cut off what follows, so `a` is just
// `1`.
it.each([
  ['plain text: a.b', 'plain text: a.b', {}],
  ['key?count=6&min=2', 'key', { count: '6', min: '2' }],
  ['key?a=1=2?b=3', 'key', { a: '1' }],
])('reads %s', (text, message, options) => expect(parseMessage(text)).toEqual({ message, options }))
