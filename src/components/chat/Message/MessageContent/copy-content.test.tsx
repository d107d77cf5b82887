/*
 * Tests both steps of copying from a message. The first table gives getClipboardContent a parsed
 * fragment and checks the HTML, the text and the original kept in the leading comment, for a
 * browser and for an installed app. The others build ranges in the document and check what
 * cloneSelected keeps around the selection, or leaves out after it.
 */
import { FILE_PREVIEW_CLASS } from 'src/core/html/clipboard-html'
import { expect, it } from 'vitest'
import { CONTROLS, cloneSelected, getClipboardContent } from './copy-content'

/**
 * The id and the class are on the inner span and data-file on the outer one, so the code has to
 * find its way from the tile to the element it removes or replaces. "Menu" stands for the controls
 * that mustn't be copied.
 */
const tile = (id: string) =>
  `<span data-file="${id}"><span id="${id}" class="${FILE_PREVIEW_CLASS}">${id}<i ${CONTROLS}>Menu</i></span></span>`
const SELECTED = `<p>Hello</p><p>${tile('here')}${tile('absent')}<b data-link-preview-url="https://example.org/" data-link-preview-title="Site">card</b></p>`

/**
 * The path has a backslash, a space, "%" and "#" to show how it is turned into a URL: "50% #1.png"
 * becomes "50%25 %231.png". The other file has no path.
 */
const files = new Map([
  ['here', { filePath: 'C:\\Files\\50% #1.png', data: { type: 'image/png', name: 'x-ray.png' } }],
  ['absent', { filePath: null, data: { type: 'image/png', name: 'ct.png' } }],
])
const LINK = '<a href="https://example.org/" title="Site">Site</a>'

// In the app the absent file vanishes from the text too, while "here" stays: the text is read
// after tiles without a path are removed and before the others become images.
it.each([
  ['a browser', false, 'Hello\nhereabsentSite', /^<p>Hello<\/p><p><span data-file="here">.*data-file="absent".*<a /],
  [
    'an installed app',
    true,
    'Hello\nhereSite',
    /^<p>Hello<\/p><p><img src="file:\/\/\/C:\/Files\/50%25 %231.png" alt="x-ray.png"><a /,
  ],
])('in %s other programs get what they can use', (_, hasFilePaths, text, html) => {
  const template = document.createElement('template')
  template.innerHTML = SELECTED
  const copied = getClipboardContent(template.content, files, hasFilePaths)
  expect(copied.text).toBe(text)
  // The comment ends at the first "-->", which base64 can't contain; the s flag lets the rest span
  // several lines.
  const [, comment, rest] = /^<!--quorl-editor-html:(.*?)-->(.*)$/s.exec(copied.html)!
  expect(rest).toMatch(html)
  expect(rest).toContain(LINK)
  expect(rest).not.toContain('Menu')
  // atob gives one character per byte, so the bytes are collected first and then decoded as UTF-8.
  const original = JSON.parse(new TextDecoder().decode(Uint8Array.from(atob(comment), char => char.charCodeAt(0))))
  expect(original.source).toBe('Message')
  expect(original.html).toContain('<span data-file="here">')
  // The original is taken before tiles become images, so it still has the span of "here" in both
  // cases.
  expect(original.html.includes('data-file="absent"')).toBe(!hasFilePaths)
})

const TABLE = '<table><tbody><tr><td>Na</td><td>20</td><td>5</td></tr></tbody></table>'

it.each([
  ['some cells', TABLE, '20', '5', '<table><tbody><tr><td>20</td><td>5</td></tr></tbody></table>'],
  ['a word in a cell', TABLE, 'Na', 'Na', 'Na'],
  ['a dose that was struck out', '<p>Now <s><b>10 mg</b></s></p>', '10 mg', '10 mg', '<s>10 mg</s>'],
  ['two lines of a report', '<pre>1 <b>12\n500</b> ml</pre>', '12\n500', ' ml', '<pre><b>12\n500</b> ml</pre>'],
  ['a value of a report', '<pre>Na <b>20</b>  5</pre>', '20', '20', '20'],
  ['a part of a paragraph', '<p>a<b>b</b>c</p>', 'b', 'c', '<b>b</b>c'],
])('%s: a copy says what was selected', (_, html, first, last, copied) => {
  document.body.innerHTML = `<div class="letter"><div>${html}</div></div>`
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const range = document.createRange()
  // Start and end are found by the full text of a node, so these texts must be unique in each
  // case. The start is set first, or in the same round, because a start set behind the end would
  // move the end along.
  while (texts.nextNode()) {
    const text = texts.currentNode as Text
    if (text.data === first) range.setStart(text, 0)
    if (text.data === last) range.setEnd(text, text.length)
  }
  const place = document.createElement('div')
  place.append(cloneSelected(range))
  expect(place.innerHTML).toBe(copied)
})

// The selection ends at offset 0 of the next cell or paragraph. For "5" there is also a space
// between the table and the paragraph, which must not count as selected content.
it.each([
  ['Lab', 'td'],
  ['20', 'td:last-child'],
  ['5', 'p'],
])('"%s" on which somebody has clicked three times is copied without what follows it', (text, next) => {
  // "$&" puts the matched tbody tag back, so the caption lands right before it.
  document.body.innerHTML = `<div class="letter">${TABLE.replace('<tbody>', '<caption>Lab</caption>$&')} <p>x</p></div>`
  const value = [...document.querySelectorAll('td, caption')].find(cell => cell.textContent === text)!
  const range = document.createRange()
  range.setStart(value.firstChild!, 0)
  range.setEnd(document.querySelector(next)!, 0)
  const place = document.createElement('div')
  place.append(cloneSelected(range))
  expect(place.innerHTML).toBe(text)
})

// Neither has any text, so the range must not be shortened merely because the text after the cell
// is empty.
it.each([
  ['a picture', '<img>'],
  ['a file', '<span data-file="a"></span>'],
])('who selects a value with %s below it, up to the next line, copies both', (_, below) => {
  document.body.innerHTML = `<div class="letter">${TABLE}<p>${below}</p><p>x</p></div>`
  const range = document.createRange()
  range.setStart(document.querySelector('td:last-child')!.firstChild!, 0)
  range.setEnd(document.querySelector('.letter > :last-child')!.firstChild!, 0)
  expect(cloneSelected(range).querySelector('img, [data-file]')).not.toBeNull()
})
