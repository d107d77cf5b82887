/*
 * Runs one message with an image, a document, a file without a path and a link card through
 * `toFileLinks`. It checks both halves of the result: the visible HTML for other programs and the
 * hidden original that a composer reads back.
 */
import { expect, test } from 'vitest'
import { readOriginalHtml } from 'src/core/html/clipboard-html'
import { toFileLinks } from './file-links'
import type { FileInput } from './file-input'

const makeFile = (name: string, mimeType: string, expectedFilePath?: string): [string, FileInput] => [
  `blob:${name}`,
  { id: name, name, size: 1, mimeType, hash: 'h', thumb: null, expectedFilePath },
]
/**
 * The `#` must become `%23`, or the rest of the path would count as a fragment. The third file has
 * no path, so its tile stays as it is.
 */
const FILES = new Map([
  makeFile('ct.jpg', 'image/jpeg', 'C:\\Quorl\\2026-12-31\\a#1'),
  makeFile('letter.pdf', 'application/pdf', '/home/anna/Quorl/b'),
  makeFile('new.pdf', 'application/pdf'),
])
const tile = (name: string) =>
  `<span class="fileGridContainer" data-file-id="f" data-url="blob:${name}" data-name="${name}"><img src="blob:x"></span>`
const CARD =
  '<span class="linkPreviewContainer" data-link-preview-url="https://example.org/" data-link-preview-title="&lt;b&gt;"></span>'

test('other programs get files by their places and cards by their links, a composer gets what was copied', () => {
  const html = `<p>See ${tile('ct.jpg')} ${tile('letter.pdf')} ${tile('new.pdf')} ${CARD}</p>`
  const copied = toFileLinks(html, FILES)!
  // The hidden original sits in a comment before the visible part, so the piece after its end is
  // what others show.
  const [, shown] = copied.split('-->')
  expect(shown).toBe(
    '<p>See <img src="file:///C:/Quorl/2026-12-31/a%231" alt="ct.jpg"> ' +
      `<a href="file:///home/anna/Quorl/b">letter.pdf</a> ${tile('new.pdf')} ` +
      '<a href="https://example.org/" title="<b>">&lt;b&gt;</a></p>',
  )
  expect(readOriginalHtml(copied)).toBe(html)
  expect(toFileLinks('<p>Only <b>text</b></p>', FILES)).toBeNull()
})
