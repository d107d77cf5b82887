/*
 * Hands `readOwnHtml` a plain object with `getData` in place of a clipboard and checks what it
 * reads from the comment, from a tile, or from neither.
 */
import { expect, test } from 'vitest'
import { ClipboardHtmlSource, createOriginalHtmlComment, readOwnHtml } from './clipboard-html'

const copy = (html: string) => ({ getData: (type: string) => (type === 'text/html' ? html : '') })

test('a copy is found by its comment or its tiles; a broken comment is none', () => {
  const html = '<p>Grüße</p>'
  const comment = createOriginalHtmlComment(html, ClipboardHtmlSource.Message)
  expect(readOwnHtml(copy(`<meta charset="utf-8">${comment}<a href="file:///x">x</a>`))).toBe(html)
  expect(readOwnHtml(copy(`<!--quorl-editor-html:${btoa('<b>old</b>')}-->`))).toBe('<b>old</b>')
  // `%%%` can't be decoded, which ends in null instead of an error, and the paragraph holds no
  // tile.
  expect(readOwnHtml(copy('<!--quorl-editor-html:%%%--><p>x</p>'))).toBeNull()
  const tile = '<span class="fileGridContainer" data-file-id="f1"></span>'
  expect(readOwnHtml(copy(tile))).toBe(tile)
  expect(readOwnHtml(copy('<p>From elsewhere</p>'))).toBeNull()
})
