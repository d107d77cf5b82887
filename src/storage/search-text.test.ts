/*
 * Checks what getSearchText makes of tags, entities and file names, that its time stays bounded on
 * long runs of awkward pieces, and how getMatchExpression quotes a phrase.
 */
import { expect, it } from 'vitest'
import { getMatchExpression, getSearchText } from './search-text'

it.each([
  { html: 'Hello&nbsp;<b>world</b>', names: 'a.pdf | b.png', text: 'Hello | world | a.pdf | b.png' },
  { html: '<p>A &LT; B &amp; C</p><p></p>', names: '', text: 'A < B & C' },
  { html: '<p>one</p> | <p>two</p>', names: '', text: 'one | two' },
  { html: 'a <> b > c < d', names: '', text: 'a <> b > c < d' },
  { html: '<td>10</td><td>5<sup>3</sup></td>', names: '', text: '10 | 5 | 3' },
  { html: '', names: '', text: '' },
])('indexes $html as "$text"', ({ html, names, text }) => expect(getSearchText(html, names)).toBe(text))

it('is done with a hostile text at once', () => {
  // cpuUsage counts microseconds: the five texts, each of 300,000 pieces, have two seconds of
  // processor time together.
  const start = process.cpuUsage()
  for (const piece of ['<', '| ', '<>', ' ', '&lt;']) getSearchText(piece.repeat(300_000), '')
  expect(process.cpuUsage(start).user).toBeLessThan(2_000_000)
})

it('searches a phrase as it was typed', () => expect(getMatchExpression('The "Knee')).toBe('"the ""knee"*'))
