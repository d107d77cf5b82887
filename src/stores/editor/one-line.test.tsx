/*
 * Checks which pasted pieces joinLine unwraps so that they fit into a sentence, and which it
 * returns exactly as they came.
 */
import { expect, test } from 'vitest'
import { joinLine } from './one-line'

const cell = (content: string) => `<table><tbody><tr>${content}</tr></tbody></table>`

// Letters show their direction by themselves, so the word loses its frame for good; "5-10" has
// none and needs an element that keeps it.
test.each([
  ['a paragraph', '\n<p>5 <b>mg</b></p> ', '5 <b>mg</b>'],
  ['a cell', cell('<td>5 mg</td>'), '5 mg'],
  ['a cell with a paragraph', cell('<td><p>5 mg</p></td>'), '5 mg'],
  ['a line with its end', '<b>5</b> mg<br>\n', '<b>5</b> mg\n'],
  ['a paragraph with the end of its line', '<p>5 mg<br></p>', '5 mg'],
  ['a word of the other direction', '<p dir="rtl">سليم</p>', 'سليم'],
  ['numbers of the other direction', '<p dir="rtl">5-10</p>', '<bdi dir="rtl">5-10</bdi>'],
])('%s goes on in the sentence', (_, html, expected) => {
  expect(joinLine(html)).toBe(expected)
})

test.each([
  ['paragraphs', '<p>a</p><p>b</p>'],
  ['a row', cell('<td>a</td><td>b</td>')],
  ['a cell with lines', cell('<td><p>a</p><p>b</p></td>')],
  ['a heading', '<h2>a</h2>'],
  ['a point', '<ul><li>a</li></ul>'],
  ['an empty line', '<br>'],
  ['lines', 'a<br>b'],
])('%s stay what they are', (_, html) => {
  expect(joinLine(html)).toBe(html)
})
