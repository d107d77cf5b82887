import { FILE_PREVIEW_CLASS } from 'src/core/html/clipboard-html'
import { expect, it } from 'vitest'
import { CONTROLS, getClipboardContent } from './copy-content'

const tile = (id: string) =>
  `<span data-file="${id}"><span id="${id}" class="${FILE_PREVIEW_CLASS}">${id}<i ${CONTROLS}>Menu</i></span></span>`
const SELECTED = `<p>Hello</p><p>${tile('here')}${tile('absent')}<b data-link-preview-url="https://example.org/" data-link-preview-title="Site">card</b></p>`

const files = new Map([
  ['here', { filePath: 'C:\\Files\\50% #1.png', data: { type: 'image/png', name: 'x-ray.png' } }],
  ['absent', { filePath: null, data: { type: 'image/png', name: 'ct.png' } }],
])
const LINK = '<a href="https://example.org/" title="Site">Site</a>'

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
  const [, comment, rest] = /^<!--quorl-editor-html:(.*?)-->(.*)$/s.exec(copied.html)!
  expect(rest).toMatch(html)
  expect(rest).toContain(LINK)
  expect(rest).not.toContain('Menu')
  const original = JSON.parse(new TextDecoder().decode(Uint8Array.from(atob(comment), char => char.charCodeAt(0))))
  expect(original.source).toBe('Message')
  expect(original.html).toContain('<span data-file="here">')
  expect(original.html.includes('data-file="absent"')).toBe(!hasFilePaths)
})
