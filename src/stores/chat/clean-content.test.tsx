import { expect, it, vi } from 'vitest'
import { toPlainText } from 'src/core/html/plain-text'
import { createContentElement } from './clean-content'

// Both want a browser. Here every part is looked at, and keeps its elements.
vi.stubGlobal('XPathResult', {})
// isHarmless asks the document whether a part has an attribute, and a yes sends the part to the
// purifier. The answer is set on the prototype, so documents parsed later give it too. With false,
// parts made only of kept tags would skip clean, styles and all.
Object.assign(Object.getPrototypeOf(new DOMParser().parseFromString('', 'text/html')), {
  evaluate: () => ({ booleanValue: true }),
})
// Only what createContentElement uses is here: one hook, and a result whose firstElementChild is
// the part itself. The hook sees the part first and then its descendants in document order. RULES
// is passed but not read, so the list of allowed attributes has no effect in these tests.
vi.mock('dompurify', () => ({
  default: () => {
    let look: (element: Element) => void
    return {
      addHook: (_name: string, hook: typeof look) => (look = hook),
      sanitize(part: Element) {
        for (const element of [part, ...part.querySelectorAll('*')]) look(element)
        return { firstElementChild: part }
      },
    }
  },
}))

// Columns of a table become tabs, one for each column that a cell covers: a colspan of "2x" counts
// as 2, hence two tabs before "mg", and "-1" counts as 1. For a picture that is shown, clean moves
// an alt with letters or digits into the title, so "0" is not copied. Without an allowed src the
// alt stands in the line, and 5 becomes 50.
it.each([
  ['a point that only old browsers show', '2<ruby><rp>.</rp></ruby>5 mg', '25 mg'],
  ['words of a picture that no browser shows', '5<ruby><rp><img alt="0"></rp></ruby> mg', '5 mg'],
  ['brackets that only old browsers show', '<ruby>漢<rp>(</rp><rt>kan</rt><rp>)</rp></ruby>', '漢(kan)'],
  ['the words of a picture that is shown', '5<img src="data:image/png;base64,AA==" alt="0"> mg', '5 mg'],
  ['the words of a picture that is not', '5<img src="https://a.example/0.png" alt="0"> mg', '50 mg'],
  ['thousands of empty lines', `5${'<br>'.repeat(5000)}0 mg`, `5${'\n'.repeat(1000)}0 mg`],
  [
    'rows with empty cells at their ends',
    '<table><tr><td>K</td><td></td></tr><tr><td></td><td></td></tr><tr><td>Na</td><td>140</td></tr></table>',
    'K\nNa\t140',
  ],
  [
    'cells of an impossible width',
    '<table><tr><td colspan="-1">Ramipril 5</td><td colspan="2x">0-0-1</td><td>mg</td></tr></table>',
    'Ramipril 5\t0-0-1\t\tmg',
  ],
  [
    'cells that would reach beyond their part of the table',
    '<table><thead><tr><th rowspan="2">K</th></tr></thead><tbody><tr><td>5</td></tr></tbody></table>',
    'K\n5',
  ],
  [
    'a cell beside all rows',
    '<table><tr><td rowspan="0">K</td><td>4</td></tr><tr><td>5</td></tr></table>',
    'K\t4\n\t5',
  ],
  [
    'a power that is struck out in letters of a chosen size',
    '<p style="font-size: 12pt"><s>10<sup>5</sup></s></p>',
    '1\u03360\u0336⁵\u0336',
  ],
  ['a dose that is struck out several times', 'Take <s><del><s>50</s></del></s> 5 mg', 'Take 5\u03360\u0336 5 mg'],
  ['a sign as a picture', 'Good <img src="data:image/png;base64,AA==" alt="👍">', 'Good 👍'],
])('%s: a copy says what was read', async (_, html, text) => {
  // The copy is read from the cleaned element, not from the HTML given, so a wrong text can come
  // from either step.
  expect(toPlainText(await createContentElement(html))).toBe(text)
})

// Looking through all columns again at each one takes a minute.
it('a row of millions of empty columns is copied at once', { timeout: 15_000 }, () => {
  // The cells are parsed inside a row, since the parser drops a td that has no table around it.
  // The 5 is in column 0 and the 0 in column 4,000,001, so there are 4,000,001 tabs and two
  // digits: 4,000,003 characters.
  const row = document.createElement('tr')
  row.innerHTML = `<td>5</td>${'<td colspan="1000"></td>'.repeat(4000)}<td>0</td>`
  const table = document.createElement('table')
  table.append(row)
  expect(toPlainText(table)).toHaveLength(4_000_003)
})

// Different rules refuse these. The bracket of calc( matches UNSAFE_VALUE, a border or width on a
// paragraph is refused for its element, and an angle or a quoted sign is no plain keyword. clean
// has no rule against a padding of 100% or a margin of "inherit", so another step has to remove
// those.
it.each([
  'text-indent: calc(-999px)',
  'margin-left: calc(-99em)',
  'padding-left: 100%',
  'margin-right: inherit',
  'border-right: 9999px solid transparent',
  'border-inline-start-width: 9999px',
  'letter-spacing: calc(-1em)',
  'width: 0px',
  'white-space: nowrap',
  'text-wrap-mode: nowrap',
  'font-style: oblique 89deg',
  "list-style-type: '5'",
])('%s takes no line out of sight', async style => {
  const element = await createContentElement(`<p dir="rtl" style="${style}">0</p>`)
  // The direction has to survive, and the style attribute has to go entirely, not stay behind
  // empty.
  expect(element.innerHTML).toBe('<p dir="rtl">0</p>')
})

// The limit is 120 px for all indents around a text together, not for one element: nine times 90
// px would be 810. Margins of 3em on both sides with 4em and 4em make 14em, or 224 px, and are cut
// to the same sum.
it.each([
  ['an indent', '<p style="padding-right: 80px">0</p>', 80],
  ['five presses on "Indent"', '<p style="padding-left: 200px">0</p>', 120],
  ['an indent in centimetres', '<p style="margin-left: 25cm">0</p>', 120],
  ['one of each kind', '<p style="margin: 0 3em; padding-left: 4em; text-indent: 4em">0</p>', 120],
  ['indents around one another', '<div style="padding-left: 90px">'.repeat(9) + '0', 120],
  ['the border of a cell', '<table><tr><td style="border-right: 900px solid white">0</td></tr></table>', 120],
])('no line is further aside than a phone can show: %s', async (_, html, width) => {
  const { innerHTML } = await createContentElement(html)
  // One em counts as 16 px. Other units are not matched, so an indent left in centimetres would
  // add nothing and fail the sum.
  const widths = Array.from(innerHTML.matchAll(/([\d.]+)(px|em)/g), ([, size, unit]) =>
    unit === 'em' ? Number(size) * 16 : Number(size),
  )
  expect(widths.reduce((sum, size) => sum + size, 0)).toBe(width)
})

// clean keeps only the direction of a shift: above becomes "super", below becomes "sub", and no
// height removes the style. A sup stays raised by its tag alone. Padding on a b is refused because
// it is no block, and a letter-spacing in px may have just one digit before the point.
it.each([
  ['<span style="vertical-align: 60px">0</span>', '5⁰ mg'],
  ['<span style="vertical-align: -60px">0</span>', '5₀ mg'],
  ['<sup style="vertical-align: baseline">0</sup>', '5⁰ mg'],
  ['<span style="vertical-align: top">0</span>', '50 mg'],
  ['<b style="padding-left: 190px">0</b>', '50 mg'],
  ['<b style="letter-spacing: 190px">0</b>', '50 mg'],
])('no part of a number leaves its line: %s', async (part, text) => {
  const element = await createContentElement(`5${part} mg`)
  expect([element.innerHTML.includes('px'), toPlainText(element)]).toEqual([false, text])
  expect(element.innerHTML).not.toMatch(/baseline|top/)
})

// The words of a card's place are moved out in front of it before cleaning, so "5" and "0 mg"
// still read as 50 mg and the place stays as an empty element.
it('no border covers the lines beside it, and no card the words in its place', async () => {
  const element = await createContentElement(
    '<p>50 mg<br><b style="border: 22px solid white">a</b></p><p>5<b data-link-preview-url="https://a.example">0 mg</b></p>',
  )
  expect(element.innerHTML).toBe(
    '<p>50 mg<br><b>a</b></p><p>50 mg<b data-link-preview-url="https://a.example"></b></p>',
  )
})

// The semicolon at the end matters: a style that was rewritten has one, an untouched attribute
// stays as it was typed. 96pt are 128 px and may stay, while 999px is cut to 8rem, the same 128 px
// where a rem is 16 px. A background loses its transparency and gets a text colour with it.
it.each([
  [
    'b',
    'background-color: rgba(255, 255, 255, 0.9)',
    'background-color: rgb(255, 255, 255); color: rgb(0, 0, 0); line-height: normal;',
  ],
  [
    'mark',
    'font-size: 2em',
    'font-size: 2rem; background-color: rgb(255, 255, 0); color: rgb(0, 0, 0); line-height: normal;',
  ],
  ['p', 'font-size: 96pt', 'font-size: 96pt'],
  ['p', 'font-size: 999px', 'font-size: 8rem;'],
  ['p', 'line-height: 1.2', null],
  ['p', 'text-decoration: overline', null],
  ['rt', 'background-color: rgba(255, 255, 255, 0.9); font-size: 99px', null],
])('nothing covers the line above a <%s style="%s">', async (name, style, left) => {
  // Only browsers know all colours.
  const palette = { fillStyle: '' } as CanvasRenderingContext2D
  // A real canvas gives a colour back in its own notation, but this object returns whatever was
  // written to it.
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(palette)
  const element = await createContentElement(`<ruby><${name} style="${style}">a</${name}></ruby>`)
  // Restored before the check, so that a failed expectation leaves no mocked canvas to later
  // tests. The stubbed XPathResult is not affected.
  vi.restoreAllMocks()
  expect(element.querySelector(name)?.getAttribute('style') ?? null).toBe(left)
})

it('letters of the oldest pages have the sizes of others', async () => {
  const element = await createContentElement(
    '<font size="+9"><b style="font-size: 0.4em">5</b></font><font size="1">0</font>',
  )
  // Three elements in document order. "+9" goes beyond the largest size and ends at xxx-large,
  // which is 48 px for a usual text of 16 px, and 0.4 of that is 19.2 px.
  const [large, usual, small] = Array.from(element.querySelectorAll<HTMLElement>('*'), ({ style }) => style.fontSize)
  expect([large, usual, small]).toEqual(['xxx-large', '19.2px', 'x-small'])
})

// By the usual browser styles, four notes of half size each would end at 1 px, and nine h6 of
// 0.67em below 0.5 px. The div between the titles is needed, since a heading that directly follows
// an open one closes it.
it.each([
  ['signs above others', '<ruby><rt>'.repeat(4), '</rt></ruby>'.repeat(4)],
  ['the smallest titles', '<h6><div>'.repeat(9), '</div></h6>'.repeat(9)],
])('%s within one another stay large enough', async (_, start, end) => {
  const element = await createContentElement(`5${start}0${end}`)
  const innermost = Array.from(element.querySelectorAll<HTMLElement>('*')).at(-1)
  expect(Number.parseFloat(innermost!.style.fontSize) * 16).toBeGreaterThanOrEqual(7)
})

// Where Symbol comes first, its letters are written out as the signs they show, also in elements
// inside. Behind Arial it changes no letter, but the font is still removed, because STRANGE_FONT
// matches anywhere in the list.
it.each([
  ['<span style="font-family: Symbol">m</span>g', 'μg'],
  ['<font face="symbol">\uf06d<b>m</b></font>g', 'μμg'],
  ['<span style="font-family: Arial, Symbol">m</span>g', 'mg'],
  ['<span style="font-family: Webdings">5</span> mg', '5 mg'],
  ['<span style="font-family: g_d0_f1">5</span> mg', '5 mg'], // which a PDF has brought
  ['<span style="font-family: Noto Color Emoji">5</span> mg', '5 mg'], // in a grey of its own, on any ground
])('no font shows other signs than a copy has: %s', async (html, text) => {
  const element = await createContentElement(html)
  // Neither attribute may be left: a "μ" still set in the strange font could be drawn as something
  // else.
  expect([toPlainText(element), element.querySelector('[style], [face]')]).toEqual([text, null])
})

// A mark from the right between two digits makes them show in reverse: 2, mark, 1 would be seen as
// 12. Such marks inside a number go, while the one before it stays. Where elements or pictures
// part the digits, a space keeps them from being read as one number.
it.each([
  ['marks', 'Give \u200f2\u200f1 mg', 'Give \u200f21 mg'],
  ['marks beside a point', 'Give \u061c2\u061c.\u061c5 mg', 'Give \u061c2.5 mg'],
  ['parts set apart by signs', 'Give \u2067\u20662\u2069\u20661\u2069\u2069 mg', 'Give \u2067\u206621\u2069\u2069 mg'],
  ['marks in other elements', 'Give \u200f2\u200f.<b>\u200f1 mg</b>', 'Give \u200f2.1 mg'],
  ['a picture', '<span dir="rtl">2<img src="data:image/png;base64,AA==">1</span> mg', '2 1 mg'],
  ['marks alone in an element', 'Give 2<b>\u200f</b>1 mg', 'Give 21 mg'],
  ['a part with its unit', 'Take <span dir="rtl">2<bdi>1 mg </bdi></span>× daily', 'Take 2 1 mg × daily'],
  ['a note above it', '<ruby>5<rt>0</rt></ruby> mg', '5 0 mg'],
  ['parts of a dose', '<span dir="rtl"><bdi>2</bdi><bdi>-0-</bdi><bdi>1</bdi></span>', '2 -0- 1'],
  ['a part among other letters', '<p dir="rtl">נטילה 2<bdi>1 mg</bdi></p>', 'נטילה 2 \u200e1 mg'],
])('the digits of a number stay in their order: %s', async (_, html, text) => {
  expect(toPlainText(await createContentElement(html))).toBe(text)
})

it('no part of a text changes its place where all letters are written from the left', async () => {
  const element = await createContentElement('Take <span dir="rtl">2<bdi>1 mg </bdi></span>× daily')
  // With no letters from the right, the dir attribute goes, and the space that parts the numbers
  // is written into the element itself, not only into the copy.
  expect(element.innerHTML).toBe('Take <span>2 <bdi>1 mg </bdi></span>× daily')
})

it.each([
  ['a point before a number', '<p dir="rtl">נטילה <span dir="ltr">.5</span> מ"ג</p>', 'נטילה \u200e.5 מ"ג'],
  ['a point before the end', '<p>נטילה <bdi dir="ltr">.5</bdi>.</p>', 'נטילה \u200e.5.'],
  ['a mark in the next line', '<p>5</p><p>\u200e.5 מ"ג</p>', '5\n\u200e.5 מ"ג'],
  ['a mark behind a break', 'Ramipril 5<br>\u200f10 mg ליום', 'Ramipril 5\n\u200f10 mg ליום'],
  ['a unit', '<p dir="rtl">الجرعة <span dir="ltr">2.5 mg</span> يوميا</p>', 'الجرعة \u200e2.5 mg يوميا'],
  ['a sign at the end', '<p dir="rtl">בדיקת <span dir="ltr">HIV-</span> היום</p>', 'בדיקת HIV-\u200e היום'],
  ['a dose from the right', '<p>Ramipril <bdi dir="rtl">1 - 0 - 2</bdi> daily</p>', 'Ramipril \u200f1 - 0 - 2 daily'],
  ['a dose alone in its line', '<p dir="rtl">1 - 0 - 2</p>', '\u200f1 - 0 - 2'],
  ['a dose with long dashes', '<p dir="rtl">1–0–2</p>', '\u200f1–0–2'],
  ['a line from the right', '<p dir="rtl">CT של 5 mg</p>', '\u200fCT של 5 mg'],
  ['a number alone', '<p dir="rtl">נטילה <span dir="ltr">2.5</span> מ"ג</p>', 'נטילה 2.5 מ"ג'],
  ['letters from the left', '<p>Take <span dir="ltr">.5 mg</span></p>', 'Take .5 mg'],
])('%s reads as its writer sees it, also where it is copied', async (_, html, text) => {
  const element = await createContentElement(html)
  // The element must equal the HTML given, so the marks appear in the copy alone.
  expect([element.innerHTML, toPlainText(element)]).toEqual([html, text])
})

it('no part of a number is set apart from the others', async () => {
  // The same frame serves for input and result: the phone number and the range beside the number
  // must keep their own elements and directions.
  const write = (number: string) => `<p dir="rtl">${number} <span dir="ltr">+49 30</span> <bdi>5 - 10</bdi></p>`
  const element = await createContentElement(write('<bdi>2</bdi><span dir="ltr">1</span><bdi></bdi>3'))
  expect(element.innerHTML).toBe(write('2<span>1</span>3'))
})

// Only the href is compared for the first link, because clean also gives a kept link its target
// and rel. The refused one gets neither, so its whole markup can be compared.
it('a number to call stays in its link; what could do harm leads nowhere', async () => {
  const write = (address: string) => `<a href="${address}">Ward</a>`
  const { firstElementChild: link } = await createContentElement(write('tel:+49301234'))
  expect(link?.getAttribute('href')).toBe('tel:+49301234')
  expect((await createContentElement(write('javascript:alert(1)'))).innerHTML).toBe('<a>Ward</a>')
})

// A PNG tells its width and height in bytes 16 and 20, highest byte first, so a header of 24 bytes
// is enough. At four bytes a pixel, a side of 16,000 takes about 1 GB, and one of 900 about 3 MB.
it('draws no picture of the text that would take gigabytes', async () => {
  const write = (side: number) => {
    const head = Buffer.from('89504e470d0a1a0a0000000d494844520000000000000000', 'hex')
    head.writeUInt32BE(side, 16)
    head.writeUInt32BE(side, 20)
    return `data:image/png;base64,${head.toString('base64')}`
  }
  const place = (side: number) =>
    `<img src="${write(side)}"><span data-link-preview-url="https://a.example" data-link-preview-image="${write(side)}"></span>`
  expect((await createContentElement(place(900))).innerHTML).toBe(place(900))
  // The "%" spoils the base64 of one more picture. isHuge counts whatever it fails to read as too
  // large.
  const huge = await createContentElement(place(16_000) + `<img src="${write(16_000).replace('base64,', 'base64,%')}">`)
  expect(huge.innerHTML).not.toContain('data:')
})

it('shows the words of a picture that is not shown', async () => {
  const element = await createContentElement(
    '<img src="https://a.example/0.png" alt="0" width="0" style="height: 0px">',
  )
  // The sizes were meant for the picture. Left on its words, a width or height of 0 could hide the
  // "0".
  expect(element.innerHTML).toBe('<img alt="0">')
})

// The chat cuts what leaves a cell with a direction of its own.
it.each(['border-top-left-radius: 99px', 'border-radius: 99px'])('no corner of a cell is cut: %s', async style => {
  const element = await createContentElement(
    `<table><tbody><tr><td dir="ltr" style="${style}">0</td></tr></tbody></table>`,
  )
  expect(element.querySelector('td')!.hasAttribute('style')).toBe(false)
})

it('what its author has made larger than other text grows with the text of the page, unless its size is fixed', async () => {
  const element = await createContentElement(
    '<p style="font-size: 1.5em">5 <b>mg</b></p><p style="font-size: 12pt">5 <b style="font-size: 75%">mg</b></p>',
  )
  const sizes = Array.from(element.querySelectorAll<HTMLElement>('*'), ({ style }) => style.fontSize)
  // The last value is 75% of 12pt: 12pt are 16 px, so 12 px. Beside a fixed size the inner one is
  // fixed too, while 1.5em becomes rem, also on the b that names no size.
  expect(sizes).toEqual(['1.5rem', '1.5rem', '12pt', '12px'])
})

it('looks as everywhere where its author has chosen nothing', async () => {
  // Titles, code, raised signs and small text have sizes from the browser's own styles. None of
  // these may be written into the markup.
  const html =
    '<h1>a <code>b</code></h1><blockquote>c<sup>2</sup></blockquote><pre>d</pre>' +
    '<table><tbody><tr><th colspan="2">e</th><td><small>f</small></td></tr></tbody></table><p style="font-size: 11pt">g</p>'
  expect((await createContentElement(html)).innerHTML).toBe(html)
})

it('keeps indents, colours and the width of cells', async () => {
  // The bracket in "Calibri (Body)" follows a space and that of rgb( is a colour's, the two cases
  // that UNSAFE_VALUE lets pass. A width may stay on a cell, though not on a paragraph.
  const html =
    '<p style="text-indent: 35.4pt; font-family: Calibri (Body);">a</p>' +
    '<table><tbody><tr><td style="width: 50%; border-left-color: rgb(1, 2, 3);">b</td></tr></tbody></table>'
  expect((await createContentElement(html)).innerHTML).toBe(html)
})

it.each([
  '<p>5<i hidden>0 <span data-file="a" style="display: none">00</span></i> mg</p>',
  '<p>5<span data-file="a" hidden>0</span> mg</p>',
  '<p>5<input data-file="a" hidden value="0"> mg</p>',
  '<p>5<img data-file="a" hidden alt="0"> mg</p>',
])('a file stands in the message also where its place was hidden, without the words that were: %s', async html => {
  const content = await createContentElement(html)
  // Exactly one place: a lost one would drop the file from the message, and a second would show it
  // twice.
  expect([toPlainText(content), content.querySelectorAll('[data-file="a"]').length]).toEqual(['5 mg', 1])
})

it.each(['visibility: hidden', 'opacity: 0', 'font-size: 0'])(
  'no value changes its column beside one with %s',
  async style => {
    const content = await createContentElement(
      `<table><tr><td>Na</td><td style="${style}">140</td><td>5</td></tr></table>`,
    )
    // The hidden value goes but its cell stays, hence two tabs. With one, the 5 would stand in the
    // column of the 140.
    expect(toPlainText(content)).toBe('Na\t\t5')
  },
)

it('a picture has no letters: it stays also where it names a size of nought for them', async () => {
  // Unlike the cell above, a size of 0 must not count as hidden here: without its sign, "K ≥5"
  // would read as "K 5".
  const content = await createContentElement('<p>K <img alt="≥" style="font-size: 0">5</p>')
  expect(toPlainText(content)).toBe('K ≥5')
})
