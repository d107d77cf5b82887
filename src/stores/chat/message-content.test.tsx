/*
 * Checks the search within a message and the words of its link cards. Hits may run across bold or
 * italic text, but not from one paragraph, line or table cell into the next.
 */
import { expect, it } from 'vitest'
import { findLinks, findPhrase } from './message-content'

it.each([
  ['günler', 'İyi günler', ['günler']],
  ['İLKER', 'İlker ve İlker', ['İlker', 'İlker']],
  ['ab', 'aB<b>aBab</b>a<i>b</i>', ['aB', 'aB', 'ab', 'ab']],
  ['ab', '<p>a</p><p>b</p>a<br>b<table><tbody><tr><td>a</td><td>b</td></tr></tbody></table>', []],
  ['', 'text', []],
])('the search for "%s" marks what it stands for in "%s"', (phrase, html, marked) => {
  // In the third row the text is 'aBaBabab', so its last hit begins in one element and ends in
  // another.
  const content = Object.assign(document.createElement('div'), { innerHTML: html })
  expect(findPhrase(content, phrase).map(String)).toEqual(marked)
})

it('a card says its words in the order in which they are copied', () => {
  const content = document.createElement('div')
  content.innerHTML = '<a data-link-preview-url="https://clinic.example/" data-link-preview-title="\u202e52 mg"></a>'
  expect([...findLinks(content).values()].map(({ data }) => data.title)).toEqual(['52 mg'])
})
