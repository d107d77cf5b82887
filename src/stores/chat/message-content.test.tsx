import { expect, it } from 'vitest'
import { findPhrase } from './message-content'

it.each([
  ['günler', 'İyi günler', ['günler']],
  ['İLKER', 'İlker ve İlker', ['İlker', 'İlker']],
  ['ab', 'aB<b>aBab</b>a<i>b</i>', ['aB', 'aB', 'ab', 'ab']],
  ['ab', '<p>a</p><p>b</p>a<br>b<table><tbody><tr><td>a</td><td>b</td></tr></tbody></table>', []],
  ['', 'text', []],
])('the search for "%s" marks what it stands for in "%s"', (phrase, html, marked) => {
  const content = Object.assign(document.createElement('div'), { innerHTML: html })
  expect(findPhrase(content, phrase).map(String)).toEqual(marked)
})
