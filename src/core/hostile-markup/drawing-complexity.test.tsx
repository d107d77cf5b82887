/*
 * Checks measureDrawing from both sides: drawings that real programs make must get a finite
 * number, and small texts that would hold a browser up must get Infinity. The builders below
 * return markup as strings, and some feed others: group and repeat go into nest, which yields the
 * bomb that many of the refused cases reuse. From there the way is the same for both tables: a
 * case gives the inside of a drawing, draw puts a root around it, and check turns it into a Blob
 * and reduces the result to yes or no. The last two tests stand apart because they change the root
 * itself, what stands before it, or the bytes of the text.
 */
import { expect, it } from 'vitest'
import { measureDrawing } from './drawing-complexity'

/**
 * The pieces are joined with nothing between them, so a maker whose pieces need a separator, like
 * the points of the ECG, has to end each one with it.
 */
const times = (count: number, make: (i: number) => string) => Array.from({ length: count }, (_, i) => make(i)).join('')
/**
 * Both namespaces have to be declared here. Without the one for `xlink`, a case that writes
 * `xlink:href` would fail to parse, and a drawing that doesn't parse is refused whatever it holds.
 * `before` comes ahead of the root, where an XML declaration, a document type or a processing
 * instruction has its place.
 */
const draw = (content: string, before = '') =>
  `${before}<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink">${content}</svg>`
/**
 * True means refused. A drawing that is let through gives a number of 1 at most, which isn't
 * compared here, so the cases fix the side of the limit and not the exact cost. A string becomes
 * UTF-8 in the Blob; bytes are taken as they are, which the cases in other encodings need. Errors
 * other than those that measureDrawing turns into Infinity still fail the test.
 */
const check = async (drawing: string | Uint8Array<ArrayBuffer>) =>
  (await measureDrawing(new Blob([drawing]))) === Infinity

/**
 * Puts an element among those of a page. The count looks at this: only there do attributes such as
 * `alt` or `value` add to the letters, because a page shows them as text.
 */
const PAGE = 'xmlns="http://www.w3.org/1999/xhtml"'
/**
 * Counts as exactly one element: nothing in it is among the words that double the weight. So
 * `DOT.repeat(999)` adds 999, and the sums in the cases can be done by hand. It is also small, 9
 * by 9, so that few cases depend on how much it paints.
 */
const DOT = '<rect width="9" height="9"/>'
/** Only its head, which tells its size. */
const picture = (side: number, mark = 0) => {
  // These are just enough bytes for what is written below: the last index used is 24.
  const head = Buffer.from('89504e470d0a1a0a0000000d49484452000000000000000000', 'hex')
  // A PNG keeps its width at byte 16 and its height at byte 20, each as four bytes with the
  // highest first. One number for both makes the picture a square.
  for (const at of [16, 20]) head.writeUInt32BE(side, at)
  // Pictures are remembered by their address, so the same address is looked at once. Another last
  // byte gives another address for the same size. It has to fit in one byte, which is why the map
  // of 1000 pictures uses `i % 250` and has 250 different ones.
  head[24] = mark
  // Pictures within are counted in two rounds. The first only collects the start of each with a
  // work of 0; then the sizes are read from these starts, and the whole drawing is counted again
  // with them.
  return `data:image/png;base64,${head.toString('base64')}`
}
/** Each part names the one before it ten times. */
const nest = (levels: number, make: (id: string, content: string) => string, name: (id: string) => string) =>
  make('p0', DOT) + times(levels, i => make(`p${i + 1}`, name(`p${i}`).repeat(10)))
/**
 * Keep the spelling `id="` with double quotes: `renamed` and the case that changes `id="p6"`
 * search for exactly this text and would silently change nothing otherwise.
 */
const group = (id: string, content: string) => `<g id="${id}">${content}</g>`
/**
 * Costs one element for itself and all of what it names, again at each place. `renamed` relies on
 * the name following the `#` directly.
 */
const repeat = (id: string) => `<use href="#${id}"/>`
/**
 * Only 68 elements in the text, p0 to p6, but each level multiplies by ten. p0 counts 2, p1 is 1 +
 * 10 × (1 + 2) = 31, then 321, 3221 and 32221, and p5 comes to 322221, over the limit of 150000.
 * As groups are measured wherever they stand, it is refused even if nothing names p6.
 */
const bomb = nest(6, group, repeat)
/**
 * Names and references have to change together, or the parts would no longer find one another and
 * there would be nothing to refuse. With `p)` the part p6 becomes `p)6` in both places.
 */
const renamed = (name: string) => (bomb + repeat('p6')).replaceAll('#p', `#${name}`).replaceAll('id="p', `id="${name}`)
/**
 * Ready to stand behind the comma of a `data:` address. Quotes, `<` and `#` are escaped, so it
 * neither ends the attribute nor is cut off at a `#`.
 */
const encoded = encodeURIComponent(draw(bomb))
const mask = (id: string, content: string) => `<mask id="${id}">${content}</mask>`
/**
 * Each call escapes once more, so `<` is `%3C` after one and `%253C` after two. The count takes
 * off one layer at each depth before it parses what is inside.
 */
const embed = (drawing: string) => `<image href="data:image/svg+xml,${encodeURIComponent(drawing)}"/>`
/**
 * Text is written as UTF-8, while bytes stay unchanged. The drawing of two bytes for a letter
 * depends on the second.
 */
const toBase64 = (text: string | Uint8Array) => Buffer.from(text).toString('base64')
/**
 * 96000 points in 12 lines that stay within 300 by 150, the size of a drawing that names none. x
 * runs to 199.975. y is 12 for each lead plus 0 or 1 in turn, with a peak of 9 at every 300th
 * point: for lead 2, point 300 is `7.5,33` and point 301 is `7.525,25`. The highest y is 11 × 12 +
 * 9 = 141.
 */
const ECG = times(
  12,
  lead =>
    `<polyline fill="none" stroke="#000" points="${times(8000, i => `${i / 40},${lead * 12 + (i % 300 ? i % 2 : 9)} `)}"/>`,
)
/**
 * The mark in front tells the order of the bytes, which is that of the machine: findEncodings
 * knows both. One unit is taken for each sign, so this suits only text without surrogate pairs, as
 * all of its callers pass.
 */
const utf16 = (text: string) => new Uint8Array(Uint16Array.from(`\ufeff${text}`, letter => letter.charCodeAt(0)).buffer)

// Each of these comes near something that is refused below, and guards against limits that are too
// strict. In the poster, a group has one drop shadow and a text with two shadows, 3 × 200 = 600,
// and 200 groups make 120000 of the 150000 allowed. In the page of letters, 10000 uses repeat a
// symbol and its path, which adds about 20800 to the elements in the text.
it.each([
  ['a strip of 400000 points', `<polyline points="${'1.25,150.5 '.repeat(400_000)}"/>`],
  [
    'a page of letters that are drawn once',
    `<defs>${times(100, i => `<symbol id="g${i}"><path d="M0 0L9 9"/></symbol>`)}</defs>` +
      times(10_000, i => `<use xlink:href="#g${i % 100}" x="${i}"/>`),
  ],
  [
    'a plan with its patterns, cuts, dashes and arrows',
    `<style>.a, .b { fill: url(#p) } .c{stroke-dasharray:4 2}</style><defs>${mask('m', DOT)}
      <pattern id="p">${DOT}</pattern><marker id="e"><path d="M0 0L9 9"/></marker></defs>` +
      times(2000, () => `<g mask="url(#m)"><path class="a" d="M0 0L900 9"/><path class="c" marker-end="url(#e)"/></g>`),
  ],
  [
    'an interface with 300 shadows',
    `<filter id="f"><feOffset/><feGaussianBlur in="SourceAlpha"/><feBlend in2="SourceGraphic"/></filter>` +
      times(300, () => `<g filter="url(#f)">${DOT.repeat(20)}</g>`),
  ],
  [
    'a poster with shadows and texts',
    `<style>text{font:9px Arial} .s{text-shadow:0 0 2px rgba(0, 0, 0, .5), 0 0 9px #fff}</style>` +
      times(200, i => `<g style="filter:drop-shadow(0 0 ${i}px #000)"><text class="s">a</text>${DOT.repeat(20)}</g>`),
  ],
  ['signs in attributes', '<g data-a=">"/>'.repeat(1000)],
  [
    'a link and a movement inside what they name',
    `<g id="a"><a href="#a">${DOT}</a><animate href="#a" to="#fff"/></g>`,
  ],
  [
    'a turning wheel in a large file',
    `<style>g{animation: turn 1s infinite}</style><g>${DOT.repeat(100)}</g><g data-notes="${'a'.repeat(4e6)}"/>`,
  ],
  [
    'pictures, fonts and fine drawings within',
    `<style>@import url(https://fonts.example/css); @font-face{src:url(data:font/woff2;base64,AA==)}</style>
      <image href="data:image/png;base64,AA=="/><image href="data:image/svg+xml;base64,${toBase64(draw(DOT))}"/>`,
  ],
  ['a map of small pictures', times(1000, i => `<image href="${picture(200, i % 250)}"/>`)],
  ['a photo with a large font', `<style>/*${'a'.repeat(2e6)}*/</style><image href="${picture(4000)}"/>`],
  [
    'what was cut out of another drawing',
    `<g style="fill:url(#SVGID_1_)" mask="url(#m-1)">${DOT}</g><use href="#gone"/>`,
  ],
  [
    'what another program keeps of its own',
    `<switch><foreignObject><i:ref xmlns:i="urn:i" xlink:href="#i"/></foreignObject>${DOT}</switch>
      <i:all xmlns:i="urn:i" id="i">${'eJzs'.repeat(500_000)}</i:all>`,
  ],
  [
    'a diagram with the labels of a page',
    times(2000, i => `<foreignObject><div ${PAGE} style="display:table-cell"><p>${i}</p></div></foreignObject>`),
  ],
  [
    'a page with all of its styles, as programs copy it',
    `<style>.columns:hover{column-gap:1px}</style>
      <foreignObject><p ${PAGE} style="column-count: auto; column-width: auto; columns: auto; --columns: 2; grid-template-columns: 9px"/></foreignObject>`,
  ],
  [
    'a map of 100000 lines with a style for each colour',
    `<style>${times(300, i => `.st${i}, .all{fill:#ff0;stroke:#000;stroke-width:2;font-family:'MyriadPro'}`)}</style>` +
      times(100_000, i => `<path class="st${i % 300}" d="M0 0L9 9"/>`),
  ],
  [
    'a diagram with the styles of its program',
    `<style>${times(100, i => `#m .node .c${i} rect, #m [data-look="neo"].label${i}, #m p:hover{fill:#fff;margin:0}`)}
      #m .node:not(.x)~.edge{fill:red}@keyframes dash{to{stroke-dashoffset:0}} :root{--font:"trebuchet ms"}</style>
      <g id="m">${times(3000, i => `<g class="node c${i % 100}"><rect/><foreignObject><p ${PAGE}>${i}</p></foreignObject></g>`)}</g>`,
  ],
  [
    'what has styles without sense',
    ['[', '(', 'a', '"', 'a;', 'url(', ' ', '/*'].map(sign => `<style>${sign.repeat(500_000)} b{}</style>`).join(''),
  ],
  [
    'a plot of 5000 marks of six lines',
    `<defs>${group('m', '<path d="M0 3C1 3 3 2 3 0S1-3 0-3z" style="stroke:#00f"/>'.repeat(6))}</defs>` +
      times(5000, i => `<use xlink:href="#m" x="${i % 300}" y="${i % 150}" style="fill:#00f"/>`),
  ],
  [
    'a plan of lines in another measure',
    `<g transform="matrix(.01 0 0-.01 0 150)" stroke="#000" stroke-width="5">${times(25_000, i => `<path d="M${i} ${i % 999}l300 200a9 9 0 01-9-9"/>`)}</g>`,
  ],
  ['an ECG of 12 leads', ECG],
  [
    'a diagram whose shadows have a name',
    `<g style="--s:var(--shadow,drop-shadow(4px 4px 0 rgb(0 0 0 / 0.06)))">${'<rect filter="var(--s)" fill="var(--f)"/>'.repeat(300)}</g>`,
  ],
  ['what other programs note', `<g inkscape:connection-start="#gone" xmlns:inkscape="urn:i" id="C:\\(1)">${DOT}</g>`],
])('%s is drawn', async (_, content) => {
  // The size of the text counts too, one element for 200 letters: the strip of 400000 points has
  // 4.4 million letters and so takes 22000 before anything is painted.
  expect(await check(draw(content))).toBe(false)
})

// A drawing is refused when its sum is too high or when it holds something that the count won't
// interpret, and both give Infinity. Content that isn't well-formed XML does as well, so a new
// case should be tried with smaller numbers first, to see that its size is what decides. A typical
// sum: 999 rectangles that each draw a mask of 999 others come to about a million.
it.each([
  ['parts that repeat parts', bomb + repeat('p6')],
  ['the same by other names', nest(6, group, id => `<use xlink:href="&#35;${id}"/>`)],
  ['masks', nest(6, mask, id => `<rect mask="url(#${id})"/>`)],
  ['patterns in style attributes', nest(6, group, id => `<rect style="fill:url('#${id}')"/>`)],
  [
    'a style for many',
    `<style>/*}*/ g rect{m\\61sk:url(#m)}</style>${mask('m', DOT.repeat(999))}<g>${DOT.repeat(999)}</g>`,
  ],
  [
    'a style for many with another one in it',
    `<style>rect{mask:url(#m);b{fill:red}}</style>${mask('m', DOT.repeat(999))}${DOT.repeat(999)}`,
  ],
  ...['[class^=h]', ':any-link', '.a\\.b'].map(selector => [
    `styles for ${selector}`,
    `<style>${selector}{mask:url(#m)}</style>${mask('m', DOT.repeat(999))}
      <a href="#m">${'<rect class="http://www.w3.org/2000/svg a.b"/>'.repeat(999)}</a>`,
  ]),
  [
    'parts with the name of all drawings',
    `<g id="http&#58;//www.w3.org/2000/svg">${DOT.repeat(999)}</g><g id="urn:drawing"/>` +
      '<use href="#http://www.w3.org/2000/svg"/>'.repeat(999),
  ],
  [
    'patterns for what is repeated',
    `<pattern id="p">${DOT.repeat(999)}</pattern>${group('g', DOT.repeat(999))}<use fill="url(#p)" href="#g"/>`,
  ],
  [
    'a style inside a movement',
    `<style>@keyframes a{to{mask:url(#m)}}</style>${mask('m', DOT.repeat(999))}${DOT.repeat(999)}`,
  ],
  ['what a group hands on', `<pattern id="p">${DOT.repeat(999)}</pattern><g fill="url(#p)">${DOT.repeat(999)}</g>`],
  [
    'arrows at each point',
    `<marker id="m">${DOT.repeat(99)}</marker><path marker-mid="url(#m)" d="${'L9 9'.repeat(9999)}"/>`,
  ],
  ['a part that is exchanged', `${nest(5, group, repeat)}<use href="#p0"><set attributeName="href" to="#p5"/></use>`],
  ['drawings in drawings', embed(draw(embed(draw(bomb))))],
  [
    'results of filters',
    `<filter id="f">${times(30, i => `<feBlend in="r${i}" in2="r${i}" result="r${i + 1}"/>`)}</filter><g filter="url(#f)"/>`,
  ],
  ['blurs', `<filter id="f"><feGaussianBlur/></filter>${'<g filter="url(#f)"/>'.repeat(1000)}`],
  ['blurs without a name', `<style>g{filter:blur(50px)}</style>${'<g/>'.repeat(1000)}`],
  ['blurs by their older name', '<g style="-webkit-filter:blur(50px)"/>'.repeat(1000)],
  ['blurs in one list', `<g style="filter:${'blur(9px) '.repeat(1000)}"/>`],
  ['shadows with a colour', '<g style="filter:drop-shadow(0 0 9px #000)"/>'.repeat(1000)],
  ['shadows with a colour for many', `<style>g{filter:drop-shadow(0 0 9px #000)}</style>${'<g/>'.repeat(1000)}`],
  ['shadows by a filter', `<filter id="f"><feDropShadow/></filter>${'<g filter="url(#f)"/>'.repeat(1000)}`],
  ['shadows of texts', `<g style="text-shadow:0 0 9px #000">${'<text>a</text>'.repeat(1000)}</g>`],
  ['shadows with a name', `<g style="--s:var(--t);--t:blur(9px)">${'<g filter="var(--s)"/>'.repeat(1000)}</g>`],
  [
    'shadows with a name and a colour for many',
    `<style>svg{--s:blur(9px)}g{filter:var(--s,#fff)}</style>${'<g/>'.repeat(1000)}`,
  ],
  ['shadows whose name leads to itself', '<g style="--s:var(--s)" filter="var(--s)"/>'],
  ['pictures behind a drawing', `<g style="background:${'none,'.repeat(20_000)}red"/>`],
  [
    'pictures behind a drawing by a name',
    `<g style="--a:${'none,'.repeat(900)}red">${'<g style="background:var(--a)"/>'.repeat(50)}</g>`,
  ],
  [
    'arrows with a name at each point',
    `<marker id="m">${DOT.repeat(99)}</marker><g style="--m:url(#m)"><path marker-mid="var(--m)" d="${'L9 9'.repeat(9999)}"/></g>`,
  ],
  ['dashes', '<path d="M0 0L300 300" stroke-dasharray=".001"/>'.repeat(100)],
  ['a part that repeats itself', group('a', repeat('a'))],
  ['a chain without end', times(5000, i => group(`a${i}`, repeat(`a${i + 1}`)))],
  ['names with a bracket', renamed('p)')],
  ['names with a blank', renamed('p ')],
  ['names with an apostrophe', renamed("p'")],
  ['names in a style with a bracket', `${bomb.replaceAll('id="p6"', 'id="p)6"')}<g id="p"/><g mask="url(#p\\)6)"/>`],
  ['names that are written otherwise in a style', `${bomb}<g mask="url(\\23 p6)"/>`],
  ['drawings within with a byte that is no letter', `<image href="data:image/svg+xml,%3C!--%FF--%3E${encoded}"/>`],
  [
    'drawings within of two bytes for a letter',
    `<image href="data:image/svg+xml;base64,${toBase64(utf16(draw(bomb)))}"/>`,
  ],
  ['drawings within after a line break', `<image href="data:image/&#10;svg+xml,${encoded}"/>`],
  ['drawings within after a blank', `<image href=" data: image/svg+xml ,${encoded}"/>`],
  ['drawings within with something behind', `<image href="data:image/svg+xml,${encoded}#&lt;"/>`],
  ['points of a picture within', `<image href="${picture(16_000)}"/>`],
  ['points of many pictures within', times(40, i => `<image href="${picture(5000, i)}"/>`)],
  ['drawings of a picture within', group('a', `<image href="${picture(900)}"/>`) + repeat('a').repeat(100)],
  ['pictures in a style', `<style>g{mask-image:url(${picture(9)})}</style>`],
  ['letters', `<text>${'a b '.repeat(500_000)}</text>`],
  ['letters in what only looks like a note', `<text><style xmlns="urn:x">${'a b '.repeat(500_000)}</style></text>`],
  ['letters that are repeated', group('a', `<text>${'a b '.repeat(5000)}</text>`) + repeat('a').repeat(100)],
  [
    'letters, repeated, of a part that names its kind otherwise',
    `<text id="a" xmlns="http&#58;//www.w3.org/2000/svg">${'a b '.repeat(5000)}</text>${repeat('a').repeat(100)}`,
  ],
  [
    'letters of a note that are repeated',
    `<metadata><text id="a">${'a b '.repeat(5000)}</text></metadata>${repeat('a').repeat(100)}`,
  ],
  [
    'places of a table',
    `<foreignObject><table ${PAGE}><tr>${'<td colspan="1000"/>'.repeat(200)}</tr>${'<tr/>'.repeat(100)}</table></foreignObject>`,
  ],
  [
    'places of a table that nobody has begun',
    `<foreignObject>${`<tr ${PAGE}>${'<td colspan="1000"/>'.repeat(1000)}</tr>`}</foreignObject>`,
  ],
  [
    'places of a table in rows that nobody has written',
    `<foreignObject><table ${PAGE}><tr>${'<td colspan="1000" rowspan="65534"/>'.repeat(2)}</tr></table></foreignObject>`,
  ],
  ['parts around a field of a page', bomb.replaceAll('</g>', `<textarea ${PAGE}/></g>`) + repeat('p6')],
  [
    'places of what looks like a table',
    `<foreignObject><div ${PAGE}><style>p{display:table-row}b{display:table-cell}</style><p>${'<b/>'.repeat(9000)}</p>
      ${'<p/>'.repeat(9000)}</div></foreignObject>`,
  ],
  ...['-webkit-column-width:1px', 'columns/**/:auto var(--a,1px)', '\\63olumn-count:2'].map(style => [
    `columns of a page by ${style}`,
    `<foreignObject><p ${PAGE} style="height:1px;${style}"><b style="display:block;height:9999999px"/></p></foreignObject>`,
  ]),
  [
    'columns of a page by a style',
    `<style>p{b{color:red}columns:1px}</style><foreignObject><p ${PAGE}/></foreignObject>`,
  ],
  ['bytes', `<!--${'a'.repeat(30_000_000)}-->`],
  ['styles from elsewhere', `${bomb}<style>@import "data:text/css;base64,Z3ttYXNrOnVybCgjcDYpfQ==";</style>`],
  [
    'styles between what only looks like a note',
    `<style>a{b:"/*"}rect{mask:url(#m)}a{b:"*/"}</style>${mask('m', DOT.repeat(999))}${DOT.repeat(999)}`,
  ],
  ['neighbours that a style asks for', `<style>i~g{fill:red}</style>${'<g/>'.repeat(10_000)}`],
  ['neighbours that a list of styles asks for', `<style>a, :is(i, b)~g{fill:red}</style>${'<g/>'.repeat(10_000)}`],
  ['elements above for a style', `<style>${'b>i g{x:y}'.repeat(999)}</style>${'<g>'.repeat(99)}${'<g/>'.repeat(999)}`],
  ['styles for all', `<style>${'*{fill:red}'.repeat(3000)}</style>${'<g/>'.repeat(3000)}`],
  ['styles in a style', `<style>a,b{--x:"}";${'g{fill:red}'.repeat(999)}}</style>${'<g/>'.repeat(999)}`],
  ['styles for nobody', `<style>${'b{}'.repeat(900_000)}</style>`],
  ...[
    ['a style', '<b/>', `b::before{content:"${'a b '.repeat(5000)}"}`],
    ['a style from elsewhere', '<b title="a b "/>', 'b::before{content:attr(title)}'],
    ['the points of a list', '<li/>', `foreignObject{list-style:"${'a b '.repeat(5000)}"}`],
    ['a missing picture', `<img alt="${'a b '.repeat(5000)}"/>`, ''],
    ['a field', `<input value="${'a b '.repeat(5000)}"/>`, ''],
  ].map(([name, part, style]) => [
    `letters of ${name}`,
    `<style>${style}</style>${`<foreignObject>${part.replace(/(?=[ /])/, ` ${PAGE}`)}</foreignObject>`.repeat(100)}`,
  ]),
  ['linked styles', `${bomb}<link xmlns="http://www.w3.org/1999/xhtml" rel="stylesheet" href="data:text/css,g"/>`],
  ['movements in a style', `<style>rect{animation: turn 1s infinite}</style>${DOT.repeat(1000)}`],
  ['movements', '<rect><animate attributeName="x" to="9" dur="1s"/></rect>'.repeat(1000)],
  ['parts around a movement', `<rect><set attributeName="x" to="9"/></rect>${DOT.repeat(20_000)}`],
  ['lines around a movement', `<rect><set attributeName="x" to="9"/></rect><path d="${'L9 9'.repeat(400_000)}"/>`],
  ['elements', DOT.repeat(160_000)],
  ...['transform="scale(1)"', 'opacity=".5"', 'style="mix-blend-mode:multiply"', 'fill="url(#g)"'].map(by => [
    `elements with ${by}`,
    `<linearGradient id="g"/>${`<g ${by}/>`.repeat(80_000)}`,
  ]),
  ['elements that a style makes heavy', `<style>g{opacity:.5}</style>${'<g/>'.repeat(80_000)}`],
  ['heavy elements that are repeated', group('a', '<g opacity=".5"/>'.repeat(100)) + repeat('a').repeat(800)],
  ['gradients that name one another', times(5000, i => `<linearGradient id="g${i}" href="#g${(i % 300) - 1}"/>`)],
  ...[
    ['the measure of the drawing', '<rect width="300" height="150"/>'],
    ['a part of it', '<rect width="100%" height="100%"/>'],
    ['a transform', '<path transform="scale(99)" d="M0 0h9v9"/>'],
    ['a transform that browsers leave out', `<path transform="scale(${'.01 '.repeat(12)})" d="M0 0h300v150"/>`],
    ['a transform that nobody knows', '<path transform="constructor(1)" d="M0 0h300v150"/>'],
    ['a line', '<path stroke="#000" stroke-width="300" d="M0 0h9v9"/>'],
    ['a style', '<path style="transform:scale(99)" d="M0 0h9v9"/>'],
    [
      'a measure that only drawings have',
      '<g viewBox="0 0 999999999 999999999" width="1" height="1"><rect width="300" height="150"/></g>',
    ],
    ['a transform that words do not heed', '<text font-size="300"><tspan transform="scale(0)">M</tspan></text>'],
    ['what is less than nothing', '<rect width="-1e9" height="9"/><rect width="300" height="150"/>'],
    [
      'a measure that is less than nothing',
      '<svg width="-1" height="-1" viewBox="0 0 3000 1500"><rect width="3000" height="1500"/></svg>',
    ],
    ['letters behind how bold they are', '<text style="font:9 300px Arial">M</text>'],
    ['letters that are adjusted', '<text font-size="1" font-size-adjust="300">M</text>'],
    [
      'a page that is open',
      `<foreignObject width="1" height="1" style="OVERFLOW:visible"><p ${PAGE}/></foreignObject>`,
    ],
    ['where it goes on', '<path d="M0 0l150 75m0 0l150 75v-9"/>'],
  ].map(([by, part]) => [
    `parts as large as the drawing by ${by}`,
    group('a', part.repeat(100)) + repeat('a').repeat(250),
  ]),
  ['lines across the drawing', `<path d="M0 0${times(50_000, i => `L${(i * 7) % 300} ${(i % 2) * 150}`)}"/>`],
  ['levels', `${'<g>'.repeat(1000)}${'</g>'.repeat(1000)}`],
  ['levels behind notes that seem to end them', `${'<g><!--</g>-->'.repeat(1000)}${'</g>'.repeat(1000)}`],
  ['levels behind texts that seem to end them', `${'<g><![CDATA[</g>]]>'.repeat(1000)}${'</g>'.repeat(1000)}`],
  ['levels behind orders that seem to end them', `${'<g><?a </g>?>'.repeat(1000)}${'</g>'.repeat(1000)}`],
  ['levels behind signs that seem to end them', `${'<g id="/>">'.repeat(1000)}${'</g>'.repeat(1000)}`],
  ['selectors', `<style>${'b,'.repeat(5000)}b{fill:inherit}</style>${'<g/>'.repeat(50_000)}`],
  [
    'parts that hide in a transform of nothing',
    `<mask id="m" patternTransform="scale(0)">${'<rect width="999" height="999"/>'.repeat(70_000)}</mask><rect width="9" height="9" mask="url(#m)"/>`,
  ],
])('%s without number are not', async (_, content) => {
  // Some cases lie just over a limit and pin it down. 80000 elements with an opacity count twice,
  // 160000 against 150000. The note of 30 million letters makes 150000 at 200 letters each, and
  // the tags around it tip the scale. 1000 levels stand against 400 allowed.
  expect(await check(draw(content))).toBe(true)
})

// With `none`, width and height are scaled each by its own factor, so the lines can't be judged by
// one common scale.
it('draws an ECG also where it is stretched to fill its place', async () => {
  // Only the first `<svg` is replaced, which is the root. The box is as large as the space that
  // the lines of the ECG were made for.
  const stretched = draw(ECG).replace('<svg', '<svg viewBox="0 0 300 150" preserveAspectRatio="none"')
  expect(await check(stretched)).toBe(false)
})

// The first bytes decide when they show two bytes for a letter. Otherwise the declared name does,
// and one outside the UTF family leads to two readings, of which the one with more repeats counts.
it('reads a drawing in the encoding that the browser finds', async () => {
  // Read as UTF-8, each letter would have a zero byte beside it. The search for `href` would then
  // miss, and so short a text would pass as a plain drawing without being parsed.
  expect(await check(utf16(draw(bomb)))).toBe(true)
  // The encoding alone is no reason to refuse.
  expect(await check(utf16(draw(DOT)))).toBe(false)
  // Has to be the very start of the text: XML allows the declaration nowhere else, and
  // findEncodings looks for it only there.
  const name = (encoding: string) => `<?xml version="1.0" encoding="${encoding}"?>`
  // At the outermost level two readings are allowed, and both find the same single rectangle.
  expect(await check(draw(DOT, name('ISO-8859-1')))).toBe(false)
  // The first three names stand for UTF-16, but the text has one byte for a letter. Taken at their
  // word, they would pair the letters into other signs and the parts would be lost, so UTF-8 is
  // used instead. The last name gives two readings, and the bomb shows in both.
  for (const encoding of ['utf-16', 'ucs-2', 'unicode', 'ISO-8859-1'])
    expect(await check(draw(bomb + repeat('p6'), name(encoding)))).toBe(true)
  // Each level would read what is inside twice as often.
  expect(await check(draw(embed(draw(DOT))))).toBe(false)
  // Refused for its declaration alone: the same drawing passes as the outermost one, where the
  // depth is 0.
  expect(await check(draw(embed(draw(DOT, name('ISO-8859-1')))))).toBe(true)
  const levels = '<g>'.repeat(1000) + '</g>'.repeat(1000)
  // The end tags in the quoted address are counted as tags, since a document type isn't skipped
  // like a note. The level therefore must not fall below 0: from -1000, the 1000 groups behind it
  // would only climb back to 0 and seem flat.
  expect(await check(draw(levels, `<!DOCTYPE svg SYSTEM "${'</g>'.repeat(1000)}">`))).toBe(true)
  // The instruction is found in the text and refused before anything is parsed, because the styles
  // that it names are not read.
  expect(await check(draw(bomb, '<?xml-stylesheet href="data:text/css,g"?>'))).toBe(true)
})
