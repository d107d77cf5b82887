/*
 * Feeds HTML to linkAddresses and compares the whole result, so that text around a link is checked
 * as well as the link.
 */
import { expect, test } from 'vitest'
import { linkAddresses } from './link-addresses'

const link = (url: string, text = url) => `<a href="${url}">${text}</a>`

// In the third case, "b_(c))" has one closing bracket too many, which stays outside;
// "Aorta_(heart)" has a pair and keeps it. Tiles, existing links and beginnings without a site
// stay untouched. In the last case the quote ends the address, and the rest must remain escaped
// text.
test.each([
  ['see https://example.org/a?b=1.', `see ${link('https://example.org/a?b=1')}.`],
  ['(www.example.org)', `(${link('https://www.example.org', 'www.example.org')})`],
  [
    'https://a.org/Aorta_(heart). (https://a.org/b_(c)), [https://a.org/d]',
    `${link('https://a.org/Aorta_(heart)')}. (${link('https://a.org/b_(c)')}), [${link('https://a.org/d')}]`,
  ],
  ['https://a.org and https://b.org', `${link('https://a.org')} and ${link('https://b.org')}`],
  [
    'انظر https://a.org/guide، ثم www.b.org؟',
    `انظر ${link('https://a.org/guide')}، ثم ${link('https://www.b.org', 'www.b.org')}؟`,
  ],
  ['（https://a.org/b）と「https://a.org/c」。', `（${link('https://a.org/b')}）と「${link('https://a.org/c')}」。`],
  ['https://a.org/心電図、https://a.org/d。次に', `${link('https://a.org/心電図')}、${link('https://a.org/d')}。次に`],
  ['<span class="fileGridContainer">www.a.pdf</span>', '<span class="fileGridContainer">www.a.pdf</span>'],
  ['www... https://.) www.)', 'www... https://.) www.)'],
  ['javascript:alert(1) 2*3*4', 'javascript:alert(1) 2*3*4'],
  [link('https://a.org', 'https://b.org'), link('https://a.org', 'https://b.org')],
  [
    'https://x/&quot;&gt;&lt;img/src=x/onerror=alert(1)&gt;',
    `${link('https://x/')}"&gt;&lt;img/src=x/onerror=alert(1)&gt;`,
  ],
])('%s', (html, expected) => {
  expect(linkAddresses(html)).toBe(expected)
})
