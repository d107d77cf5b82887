/*
 * Hands readPageFacts small pages as bytes, as a site would send them, and checks which facts it
 * finds, how it tidies them and in which charset it reads them.
 */
import { expect, test } from 'vitest'
import { readPageFacts } from './page-facts'

const read = (html: string, type = 'text/html') =>
  readPageFacts(new TextEncoder().encode(html).buffer, type, 'https://example.org/news/1')

test('a page is known by what it says of itself; only web addresses count as pictures', () => {
  // The title for sharing wins over the plain one, and the icon is completed with the address of
  // the page.
  const html = `<title>Old</title><meta property="og:title" content=" New  title "><meta property="og:site_name" content="News">
    <meta name="description" content="About"><link rel="shortcut icon" href="/icon.png">
    <meta property="og:image" content="file:///etc/passwd">`
  expect(read(html)).toEqual({
    title: 'New title',
    siteName: 'News',
    description: 'About',
    favicon: 'https://example.org/icon.png',
    image: undefined,
  })
})

test('tags that tell nothing are left out before a page is parsed', () => {
  // Within a title, a parser would take the inner tags for text.
  const page = '<title>Now <i>new</i></title><div class="a"><b><p>x<meta name="description" content="About">'
  expect(read(page)).toMatchObject({ title: 'Now new', description: 'About' })
})

test('without a title nothing is known', () => {
  expect(read('<p>Not found</p>')).toBe(null)
})

test.each(['text/html; charset=windows-1251', 'text/html'])('letters are those of the page (%s)', type => {
  const bytes = [0xcf, 0xf0, 0xe8, 0xe2, 0xe5, 0xf2]
  // The charset is named once by the server and once by the page itself.
  const head = type.includes('charset') ? '' : '<meta charset="windows-1251">'
  const html = new Uint8Array([...new TextEncoder().encode(`${head}<title>`), ...bytes])
  expect(readPageFacts(html.buffer, type, 'https://example.org/')?.title).toBe('Привет')
})
