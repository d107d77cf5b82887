/*
 * Turns HTML of the editor into its stored form and compares the text exactly. Each result of the
 * first table also goes through cleanHtml once more, which has to leave it unchanged. The second
 * table sets the direction of the page, which the cases share, to see which direction a table is
 * stored with.
 */
import { expect, it, vi } from 'vitest'
import { cleanHtml, serializeHtmlForQmail } from './stored-html'

const tile =
  '<span class="fileGridContainer" data-url="blob:1" data-file-id="f1" data-name="a.png"><img src="blob:2">a.png</span>'
const link =
  '<span class="x" data-link-preview-url="https://a.b" data-link-preview-title="A &amp; B" id="1"><b>A</b></span>'

it.each([
  ['a file becomes the place of its file', `<p>See ${tile}!</p>`, '<p>See <span data-file="f1"></span>!</p>'],
  [
    'a link preview keeps what describes the link',
    `<p>${link}</p>`,
    '<p><span data-link-preview-url="https://a.b" data-link-preview-title="A &amp; B"></span></p>',
  ],
  ['a tile without a file stays', '<p><span data-url="blob:1">a</span></p>', '<p><span data-url="blob:1">a</span></p>'],
  ['a paragraph with only a file is not empty', `<p> </p><p>${tile}</p>`, '<p><span data-file="f1"></span></p>'],
  [
    'empty paragraphs go at the edges only',
    '<p></p><p><br></p><p>one</p><p>\n </p><p>two</p><p><br></p>',
    '<p>one</p><p>\n </p><p>two</p>',
  ],
  ['so do line breaks of the first and last one', '<p><br><br>one<br></p><p>two<br></p>', '<p>one<br></p><p>two</p>'],
  ['nothing but empty paragraphs leaves nothing', '<p><br></p><p> </p>', ''],
  ['a picture is content', '<p><img src="data:,"></p>', '<p><img src="data:,"></p>'],
  ['marks of the editor go', '<p><b data-mce-bogus="1">x</b></p>', '<p><b>x</b></p>'],
])('%s', (_, html, stored) => {
  // A tile without a file id is reported through console.error, which would clutter the output of
  // the tests.
  vi.spyOn(console, 'error').mockReturnValue()
  expect(serializeHtmlForQmail(html)).toBe(stored)
  expect(cleanHtml(stored)).toBe(stored)
})

// A page from the right is not enough: "CT" alone still gives ltr, and rtl needs Arabic letters in
// the text as well.
it.each([
  ['ltr', 'سليم', 'ltr'],
  ['rtl', 'CT سليم', 'rtl'],
  ['rtl', 'CT', 'ltr'],
])('a table begins where its author has seen it begin: in a page from %s, with "%s"', (page, text, dir) => {
  document.documentElement.dir = page
  const write = (own: string) => `<p>${text}</p><table${own}><tbody><tr><td>1</td></tr></tbody></table>`
  const stored = ['', ' dir="rtl"'].map(own => serializeHtmlForQmail(write(own)))
  // Put back before the comparison, so that a failed one doesn't leave its direction to the next
  // case.
  document.documentElement.dir = ''
  // A table without a direction gets one; a table with its own keeps it, even where ltr would be
  // chosen.
  expect(stored).toEqual([write(` dir="${dir}"`), write(' dir="rtl"')])
})
