/*
 * Puts samples of HTML through the cleaning of pasted and received text, the mail, the plain text
 * and the PDF, and compares what is left with what a person is meant to read. The work runs in a
 * real Chromium, where the page module offers its functions as `reading`; the tests hand HTML in
 * and get strings, numbers or colours back. Tables of samples drive most tests, and what matters
 * to the eye is judged by two screenshots, one with letters and one without. One page is opened
 * before the first test and shared by all, so a test that shows something replaces what the one
 * before left there.
 */
import { type Browser, chromium, type Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { CHROMIUM_FLAGS, provideQuickest } from '../scripts/chromium.ts'
import { writeLetter } from './chance-letters.ts'
import { servePageModule } from './page-module.ts'
import { readPdf } from './read-pdf.ts'
import type { Reading } from './reading-page.ts'
import { outcomeOf } from './waiting.ts'

/**
 * Tells the compiler about a name that exists in the page alone. It can be used only inside
 * functions given to `page.evaluate`, which are sent to the browser as source text; there the last
 * statement of the page module has put it on `globalThis`. For the same reason such a function
 * can't reach the variables around it, and gets its HTML as an argument.
 */
declare const reading: Reading

let site: Awaited<ReturnType<typeof servePageModule>>
let browser: Browser
let page: Page

// The order counts: the address comes from the server, and no test may start before `reading` is
// there. As the module sets that name in its very last statement, waiting for it also means that
// the fonts and style sheets are already in the head of the document.
beforeAll(async () => {
  site = await servePageModule('e2e/reading-page.ts')
  browser = await chromium.launch({ executablePath: provideQuickest(), args: CHROMIUM_FLAGS })
  page = await browser.newPage()
  await page.goto(site.url)
  await page.waitForFunction('"reading" in globalThis')
})
afterAll(async () => {
  // If `beforeAll` fails halfway, `browser` or even `site` has no value yet, whatever their types
  // say. The question marks keep the cleanup from throwing an error of its own on top of the
  // first.
  await browser?.close()
  site?.close()
})

/** The lines that a person reads. How far apart they stand doesn't matter. */
const tidy = (text: string) =>
  text
    .replaceAll('\u00a0', ' ')
    .replace(/[ \n]*\n+ */g, '\n')
    .replace(/ +/g, ' ')
    .replace(/^\n|\s+$/g, '')

/** What a browser shows of it by itself, and what has to be left of it everywhere. */
const SEEN: [name: string, html: string, text: string][] = [
  ['a box for each line', '<div>Insulin 10</div><div>5 units at night</div>', 'Insulin 10\n5 units at night'],
  ['boxes in boxes', '<div><div>10</div><div><div>5</div></div></div>', '10\n5'],
  ['sections', '<section>10</section><article>5</article><address>3</address>', '10\n5\n3'],
  ['text beside a box', '10<div>5</div>3', '10\n5\n3'],
  [
    'figures and fieldsets',
    '<figure>1<figcaption>2</figcaption></figure><fieldset><legend>3</legend>4</fieldset>',
    '1\n2\n3\n4',
  ],
  ['definitions', '<dl><dt>Morning</dt><dd>10</dd><dt>Night</dt><dd>5</dd></dl>', 'Morning\n10\nNight\n5'],
  ['lines of code', '<pre>Na\n140</pre><pre>K   4</pre>', 'Na\n140\nK 4'],
  ['line breaks of a style', '<div style="white-space: pre-wrap">Na 140\nK 4</div>', 'Na 140\nK 4'],
  ['boxes that are none', '<div style="display: inline">5</div><div style="display: inline">0</div> mg', '50 mg'],
  ['texts that are boxes', '<span style="display: block">10</span><span style="display: block">5</span>', '10\n5'],
  ['a number in two pieces', '<p><b>5</b><span>0</span> mg</p>', '50 mg'],
  ['an unknown element in a line', '<p>5<x-mark>0</x-mark> mg</p>', '50 mg'],
  ['a ruled line', '10<hr>5', '10\n5'],
  ['lists in lists', '<ul><li>10<ul><li>5</li></ul></li><li>3</li></ul>', '10\n5\n3'],
  ['cells', '<table><tr><td>10</td><td></td><td>5</td></tr><tr><td>3</td></tr></table>', '10\t\t5\n3'],
  [
    'a table with all its parts',
    '<table><caption>Lab</caption><thead><tr><th>Na</th></tr></thead><tbody><tr><td>1</td></tr></tbody><tfoot><tr><td>2</td></tr></tfoot></table>',
    'Lab\nNa\n1\n2',
  ],
  ['a raised number in a smaller size', '<p>10<span style="font-size: 0.6em">5</span> cells</p>', '105 cells'],
  ['hidden words', '<p>Do <span style="display: none">not </span><i hidden>never </i>take it</p>', 'Do take it'],
  [
    'a box without a size around words with one',
    '<div style="font-size: 0"><span style="font-size: 16px">10</span></div>',
    '10',
  ],
  ['scripts and styles', '<style>p{}</style>a<script>b</script><template>c</template>', 'a'],
]

test.each(SEEN)('%s: nothing runs together or gets lost', async (_, html, text) => {
  // The four ways are gathered in one call, each from the same untouched string: the browser's own
  // view of it, then what is left after pasting, after receiving and after copying as text.
  const seen = await page.evaluate(
    async html => ({
      onPage: reading.onPage(html),
      pasted: await reading.pasted(html),
      received: await reading.received(html),
      asText: await reading.asText(html),
    }),
    html,
  )
  // Comparing one object instead of four strings lets a failure name each place that differs.
  // `tidy` evens out blanks and empty lines first, so "K   4" from a `pre` counts as "K 4", and
  // two paragraphs with an empty line between them count as two lines. Tabs are left alone: an
  // empty cell between 10 and 5 has to show as two of them.
  expect(Object.fromEntries(Object.entries(seen).map(([place, found]) => [place, tidy(found)]))).toEqual({
    onPage: text,
    pasted: text,
    received: text,
    asText: text,
  })
})

/** What has no words of its own, but is read all the same. */
const MEANT: [name: string, html: string, pasted: string, asText: string][] = [
  [
    'merged cells',
    '<table><tr><td rowspan="2" width="9">Na</td><td colspan="2">140</td></tr><tr><td>1</td><td>2</td></tr></table>',
    '<table><tbody><tr><td rowspan="2">Na</td><td colspan="2">140</td></tr><tr><td>1</td><td>2</td></tr></tbody></table>',
    'Na\t140\n\t1\t2',
  ],
  ['elements that only their page knows', '<x-row>10</x-row><x-row>5</x-row>', '<p>10</p><p>5</p>', '10\n5'],
  [
    'rows without their table',
    '<tr><td>10</td><td>5</td></tr>',
    '<table><tbody><tr><td>10</td><td>5</td></tr></tbody></table>',
    '10\t5',
  ],
  [
    'numbers of lists',
    '<ol start="4" type="a"><li>x</li><li value="9">y</li></ol>',
    '<ol start="4" type="a"><li>x</li><li value="9">y</li></ol>',
    'x\ny',
  ],
  [
    'powers and indices',
    '10<sup>5</sup> H<sub>2</sub>O x<span style="vertical-align: super">a</span>',
    '10<sup>5</sup> H<sub>2</sub>O x<sup>a</sup>',
    '10⁵ H₂O x^a',
  ],
  [
    'what was struck out',
    '<del>10</del> <span style="text-decoration: line-through">5</span> 3 mg',
    '<del>10</del> <s>5</s> 3 mg',
    '1̶0̶ 5̶ 3 mg',
  ],
  [
    'struck lines',
    '<div style="text-decoration: line-through"><p>10</p><p>5</p></div>',
    '<p><s>10</s></p><p><s>5</s></p>',
    '1̶0̶\n5̶',
  ],
  [
    'fields of a form',
    'Dose<input value="10"><select><option>a</option><option selected>mg</option></select><input type="checkbox" checked>daily<input type="hidden" value="1">',
    'Dose 10 mg ☑ daily',
    'Dose 10 mg ☑ daily',
  ],
  [
    'formulas',
    '<math><mfrac><mn>1</mn><mn>2</mn></mfrac><msup><mn>10</mn><mn>5</mn></msup></math>',
    '1/2 10<sup>5</sup>',
    '1/2 10⁵',
  ],
  ['signs that are pictures', 'K <img alt="≥" src="x.png">5', 'K ≥5', 'K ≥5'],
  ['a picture in a line without letters', '<p style="font-size: 0"><img alt="≥" src="x.png"></p>', '<p>≥</p>', '≥'],
  ['columns made of blanks', '<span style="white-space: pre">Na  140</span>', 'Na&nbsp; 140', 'Na  140'],
  ['the direction of a text', '<div dir="rtl">5-10</div>', '<p dir="rtl">5-10</p>', '5-10'],
  [
    'neighbours in a row',
    '<div style="display: flex"><span>Na</span><span>140</span></div>',
    '<p>Na 140</p>',
    'Na 140',
  ],
]

test.each(MEANT)('%s: still say what they said', async (_, html, pasted, text) => {
  const found = await page.evaluate(
    async html => [await reading.cleanPastedHtml(html), await reading.asText(html)],
    html,
  )
  // The pasted side is compared as markup, so a lost `rowspan` or `sup` fails even where the words
  // are right. Runs of blanks are evened out there only. In the plain text they carry meaning: "Na
  // 140" must keep both of its blanks, and the second row under a merged cell must keep its
  // leading tab, or 1 would move under Na.
  expect([found[0].replace(/ +/g, ' ').trim(), found[1].trim()]).toEqual([pasted, text])
})

/** What other programs mean, whatever they write for it. */
const WRITTEN: [name: string, html: string, pasted: string][] = [
  [
    'columns from the right',
    '<body dir="rtl"><table><tr><td>Ramipril</td><td>1</td></tr></table>',
    '<table dir="rtl"><tbody><tr><td dir="rtl">Ramipril</td><td dir="rtl">1</td></tr></tbody></table>',
  ],
  [
    'columns in a box that finds its direction',
    '<div dir="auto">خطة<table><tr><td>Ramipril</td><td>1</td></tr></table></div>',
    '<p dir="auto">خطة</p><table dir="rtl"><tbody><tr><td dir="rtl">Ramipril</td><td dir="rtl">1</td></tr></tbody></table>',
  ],
  [
    'columns in a box within one that finds its direction',
    '<div dir="auto">خطة<div><table><tr><td>Ramipril</td><td>1 - 0 - 0 حبة</td></tr></table></div></div>',
    '<p dir="auto">خطة</p><table dir="rtl"><tbody><tr><td dir="rtl">Ramipril</td><td dir="rtl">1 - 0 - 0 حبة</td></tr></tbody></table>',
  ],
  [
    'looks that only a style sheet tells',
    `<html><head><style><!--@import url(x.css); td {font-weight:400; text-decoration:none}
      .xl65 {mso-style-parent:style0; text-decoration:line-through;} .up {vertical-align:super} .no {display:none}
      .line {display:block} #a .up {vertical-align:baseline} @media print {td {display:none}}--></style></head>
      <body><table><tr><td class=xl65>Warfarin</td><td>10<font class="up">5</font></td><td class=no>x</td></tr></table>
      <p id=a><span class="line">5<font class=up>0</font> mg</span><span class="line">2 mg</span></p></body></html>`,
    '<table><tbody><tr><td><s>Warfarin</s></td><td>10<sup>5</sup></td></tr></tbody></table><p>50 mg</p><p>2 mg</p>',
  ],
  [
    'what is struck out or raised and looks otherwise by itself',
    `<h2 style="text-decoration: line-through">A</h2><p><b style="text-decoration: line-through; font-weight: 700">B</b>
      <a href="https://a.org" style="text-decoration: underline line-through">C</a> <i style="vertical-align: super">D</i>
      <u style="text-decoration: line-through">E</u> 10<strong style="vertical-align: super">5</strong></p>
      <table><tr><th style="text-decoration: line-through; font-weight: bold">F</th></tr></table>`,
    '<h2><s>A</s></h2><p><b><s>B</s></b><a href="https://a.org"><s>C</s></a><i><sup>D</sup></i><u><s>E</s></u> 10' +
      '<strong><sup>5</sup></strong></p><table><tbody><tr><th><s>F</s></th></tr></tbody></table>',
  ],
  [
    'raised and lowered by a length',
    '10<span style="vertical-align: 4px">5</span> H<span style="vertical-align: -25%">2</span>O 10<span style="position:relative;top:-3.0pt">6</span>',
    '10<sup>5</sup> H<sub>2</sub>O 10<sup>6</sup>',
  ],
  [
    'letters of a font of signs',
    `5 <span style='font-family:Symbol'>m</span>g <span style="font-family:Symbol;mso-char-type:symbol">
      <span style="mso-char-type:symbol">\uf06d</span></span>g K <font face="Symbol">\u00b3 <b style="font-family:Arial">m</b></font>
      <span style="font-family:Wingdings">\u00fc\u00fb</span> <span style="font-family:'Segoe UI Symbol'">m</span>`,
    '5 μg μg K ≥ <b>m</b> ✓✗ m',
  ],
  [
    'numbers of lists in a style',
    '<ol style="list-style-type: upper-roman"><li>x</li></ol><ol><li style="list-style-type: lower-alpha">y</li></ol><ol style="list-style: none"><li>4. z</li></ol>',
    '<ol type="I"><li>x</li></ol><ol type="a"><li>y</li></ol><ul><li>4. z</li></ul>',
  ],
  [
    'directions of lines and within them',
    '<body dir="rtl"><p>5-10</p><div><div>a<p style="direction: ltr">1-2</p></div></div><p>x <span dir="ltr">+49 30</span></p>',
    '<p dir="rtl">5-10</p><p dir="rtl">a</p><p dir="ltr">1-2</p><p dir="rtl">x <bdi dir="ltr">+49 30</bdi></p>',
  ],
]

test.each(WRITTEN)('%s: are pasted as they were meant', async (_, html, pasted) => {
  const found = await page.evaluate(async html => reading.cleanPastedHtml(html), html)
  // Several samples are broken over lines of the source, so every run of white space becomes one
  // blank, and a blank between two tags goes entirely. Expected values therefore have to be
  // written without blanks between tags. One beside a word stays and is compared, as in `</u>
  // 10<strong>`.
  expect(
    found
      .replace(/\s+/g, ' ')
      .replace(/> (?=<)/g, '>')
      .trim(),
  ).toBe(pasted)
})

/**
 * Held in the code itself, so that the samples show a picture that has loaded without asking a
 * server. Their `width` and `height` stretch it to the size that the layout needs, such as 90 by
 * 40 or 900 by 9.
 */
const WHITE_POINT =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR4nGP4DwABAQEAsTj2FAAAAABJRU5ErkJggg=='

/** Somebody may have written them so that nobody sees the nought. */
const DISGUISED: [name: string, html: string, text?: string][] = [
  ['tiny letters', '5<i style="font-size: .1px">0</i>'],
  ['tiny letters in a short style', '5<i style="f\\6fnt: .1px serif">0<b style="font-weight: bold"></b></i>'],
  ['small letters within small ones', `5${'<small>'.repeat(20)}0${'</small>'.repeat(20)}`],
  ['letters without a height', '5<i style="font-size-adjust: 0">0</i>'],
  ['letters without a colour', '5<i style="color: transparent">0</i>'],
  ['nearly white ones', '5<i style="color: #fffffe">0</i>'],
  ['nearly black ones', '5<i style="color: hsl(60 90% 2%)">0</i>'],
  ['white ones of old', '5<font color="#fffff0">0</font>'],
  ['colours that follow the page', '5<i style="color: light-dark(#fff, #000)">0</i>'],
  ['letters of the colour of their ground', '5<i style="background: red; color: #f01">0</i>'],
  ['a ground of the colour of its letters', '5<font color="red"><i style="background: red">0</i></font>'],
  ['faint letters on black', '<b style="background: #000; color: #fff">5<i style="color: #ffffff05">0</i></b>'],
  [
    'letters of the colour of their column',
    '<table><colgroup><col style="background: #c00"></colgroup><tr><td>5<i style="color: #c00">0</i></td></tr></table>',
  ],
  ['letters on a ground that there is none of', '5<i style="background: #fff0; color: #fefefe">0</i>'],
  [
    'letters of the colour around them',
    '<p style="background: #fff">5<b style="background: #000; color: #fff"><i style="background: #fff; color: currentcolor">0</i></b></p>',
  ],
  ['lines within a mark that names no colour', '5<mark style="background: initial"><div>0</div></mark>'],
  ['lines within a ground that lies behind words only', '5<b style="background: #000; color: #fff"><div>0</div></b>'],
  [
    'large letters on a low ground',
    '5<b style="background: #000; color: #fff; font-size: 8px"><i style="font-size: 64px">0</i></b>',
  ],
  [
    'code of the colour of its own ground',
    '<p style="background: #ededed">5<b style="background: #999; color: #ededed; font-size: 8px"><code>0</code></b></p>',
  ],
  ['quotes on a ground of their own colour', '5<div style="background: #666"><blockquote>0</blockquote></div>'],
  ['the smallest titles on a ground of their own colour', '5<div style="background: #666"><h6>0</h6></div>'],
  [
    'a title above the ground of its table',
    '5<table style="background: #000; color: #fff"><caption>0</caption></table>',
  ],
  [
    'a note with a ground of its own',
    '5<ruby>&nbsp;<rt style="background: #000; color: #fff"><i style="background: #fff">0</i></rt></ruby>',
  ],
  [
    'a note above the ground of its word',
    '5<b style="background: #000; color: #fff"><ruby>&nbsp;<rt>0</rt></ruby></b>',
  ],
  [
    'numbers that are wider than their ground',
    '5<p style="background: #000; color: #fff; font-family: Wide; font-size: 40px">1 000 000</p>',
    '51000000',
  ],
  [
    'a ground that a sanitizer takes away',
    `<b style="background: #000; color: #fff">5<p style="font-family: ']>'">0</p></b>`,
  ],
  [
    'small letters in a table of a large size',
    '5<div style="font-size: 99px"><table><tr><td><i style="font-size: .08em">0</i></td></tr></table></div>',
  ],
  ['small code in a title', `5<h1><code>${'<small>'.repeat(6)}0`],
  [
    'small letters in a note that is put in line',
    '5<ruby>&nbsp;<rt style="font-size: 99px"><i style="background: #fff; font-size: .08em">0</i></rt></ruby>',
  ],
  [
    'a cell below a picture',
    `<table><tr><td>5</td><td rowspan="2" valign="bottom" align="right">0</td></tr>
      <tr><td colspan="2" valign="bottom" align="right"><img width="90" height="40" src="${WHITE_POINT}"></td></tr></table>`,
  ],
  [
    'letters on the border of a neighbour',
    `<table><tr><td>5</td><td style="border-left: 110px solid #fff"></td></tr>
      <tr><td align="right" valign="top">0</td><td style="border-top: 5em solid #fff"></td></tr></table>`,
  ],
  ['the words of a missing picture', '<b style="background: #000; color: #fff">5<img align="left" alt="0"></b>'],
  [
    'cells of a wide table at the right',
    `5<table align="right"><tr><td>0</td><td><img width="900" height="9" src="${WHITE_POINT}"></td></tr></table>`,
  ],
]

/** Where only the sanitizer, the chat's own rules, or a page without them could hide it. */
const LATER_HIDDEN: typeof DISGUISED = [
  [
    'small letters of a large size that a sanitizer takes away',
    `5<b style="font-size: 99px; font-family: ']>'"><i style="font-size: .08em">0</i></b>`,
  ],
  [
    'letters far behind others on a ground',
    `<pre style="background: #000; color: #fff">5<i>${' '.repeat(80)}</i>0</pre>`,
  ],
  [
    'letters above code in a high font',
    '5<b>0</b><br><code style="font-family: High; font-size: 32px; line-height: 1.3">&nbsp;</code>',
  ],
  ['large numbers that end at the right', '<p dir="rtl" style="font-size: 96pt">IE 250 000</p>', 'IE250000'],
  [
    'large numbers of letters far apart that end at the right',
    '<p dir="rtl" style="font-size: 40pt; letter-spacing: 0.5em">E 250 000</p>',
    'E250000',
  ],
]

/**
 * Takes away the letters and their lines but leaves every box, ground and border where it was.
 * `findSeen` compares the two pictures point by point, so a rule here that changed the size or
 * place of anything would make grounds count as letters.
 */
const HIDE_LETTERS = '* { -webkit-text-fill-color: transparent !important; text-decoration: none !important }'

/** Without blanks: in the chat and in a mail, on a light page and on a dark one, and what a copy says; and as it came. */
async function readEverywhere(html: string): Promise<[letters: string[], asWritten: string[]]> {
  // Everything that needs the program's code happens in this one call, which leaves the pages
  // standing in the document for the pictures and returns the copied text.
  const text = await page.evaluate(async html => {
    const received = await reading.createContentElement(html)
    // The order decides what the indices further down mean. `show` makes two pages of each text,
    // the light one first: 0 and 1 are the chat, 2 and 3 the mail, 4 and 5 the HTML as it came.
    reading.show([
      { html: received.innerHTML, isChat: true },
      { html: await reading.mailed(html), isChat: false },
      { html, isChat: true },
    ])
    return reading.asText(html)
  }, html)
  // Nothing may change the document from here until `findSeen` is done, since that takes the
  // places of the letters from the live page and looks them up in these pictures. It uses them
  // directly as pixels, which needs an unscrolled window and one pixel of the picture for each CSS
  // pixel. Without `fullPage`, letters below the window would have no pixels to be found in.
  const pictures = [
    await page.screenshot({ fullPage: true }),
    await page.screenshot({ fullPage: true, style: HIDE_LETTERS }),
  ]
  // Only values that can be serialized get into the page, so the pictures travel as base64, which
  // `readPixels` puts into a data URL again.
  const seen = await outcomeOf(
    page.evaluate(
      pictures => reading.findSeen(pictures),
      pictures.map(picture => picture.toString('base64')),
    ),
  )
  // The copied text comes last, as the seventh entry. `findSeen` leaves out blanks anyway, because
  // they have no ink, but the copy has blanks, tabs and line breaks between the same letters.
  const letters = [...seen, text].map(text => text.replace(/\s/g, ''))
  // `splice` takes entries 4 and 5 out of the list and returns them. Five remain in `letters`:
  // chat light, chat dark, mail light, mail dark, and the copy.
  const asWritten = letters.splice(4, 2)
  return [letters, asWritten]
}

// Most samples leave out their third value and so expect "50": a 5 in plain sight and a nought
// that is hard to see.
test.each(DISGUISED)('%s are read as well as copied', async (_, html, expected = '50') => {
  const [letters, asWritten] = await readEverywhere(html)
  expect(letters).toEqual(Array(5).fill(expected))
  // Proves that the sample really hides something, since otherwise the check above would pass
  // without any cleaning. One page of the two is enough: a nearly white nought is lost on the
  // light page but plain on the dark one.
  expect(asWritten).not.toEqual([expected, expected])
})

// What the pages show of the HTML as it came is not compared here, because these samples may well
// be readable until something has been done to them.
test.each(LATER_HIDDEN)('%s are read also when all is done', async (_, html, expected = '50') => {
  const [letters] = await readEverywhere(html)
  expect(letters).toEqual(Array(5).fill(expected))
})

// CSS draws the line of an outer element through all that it contains, in the colour and thickness
// of that outer element. Here it would be a thin red line, lost on the red ground of the large 0.
// So both the `b` and the `h1` must carry `line-through` themselves, which is read from their own
// style attributes.
test('each letter that is struck out has a line of its own size and colour', async () => {
  const lines = await page.evaluate(async () => {
    const { firstElementChild } = await reading.createContentElement(
      '<s style="color: red; font-size: 8px">5<b style="background: red; font-size: 64px">0</b><h1>mg</h1></s>',
    )
    return Array.from(firstElementChild!.children, part => (part as HTMLElement).style.textDecorationLine)
  })
  expect(lines).toEqual(['line-through', 'line-through'])
})

test('the numbers of a list can be read on what somebody has marked', async () => {
  const [colours, letters] = await page.evaluate(async () => {
    const { innerHTML } = await reading.createContentElement(
      '<table><tr><td style="background: #666"><ol><li>5 mg</li></ol></td></tr></table>',
    )
    reading.show([{ html: innerHTML, isChat: true }])
    const items = [...document.querySelectorAll('li')]
    // The colour of the number is the computed one, that of the words the one written in the
    // item's style. Without a colour of its own an item would give an empty string, which no
    // computed colour equals, so the check also demands that the item itself gets one.
    return [items.map(item => getComputedStyle(item, '::marker').color), items.map(item => item.style.color)]
  })
  expect(colours).toEqual(letters)
})

test('names of files and links can be read on what somebody has marked', async () => {
  const seen = await page.evaluate(async () => {
    const places = '<i data-file="a"></i><i data-link-preview-url="https://a.example"></i>'
    // Both kinds of places stand once on white and once on black, so that a tile meets a ground
    // like its page's and one opposite to it.
    const { innerHTML } = await reading.createContentElement(
      `<b style="background: #fff">${places}</b><b style="background: #000">${places}</b>`,
    )
    return reading.showTiles(innerHTML)
  })
  // Two places on two grounds make four, and `showTiles` shows them on two pages, hence eight. The
  // length counts as well: a place whose data attribute got lost in cleaning would be missing from
  // the list.
  expect(seen).toEqual(Array(8).fill(true))
})

test.each([
  ['elements that mail programs may not know', '5<object>0</object> mg', '5 mg'],
  ['what old browsers show in place of raised signs', '5<ruby><rp>0</rp></ruby> mg', '5 mg'],
  ['cards without a link', '5<b data-link-preview-url="x:y" data-link-preview-title="0"></b> mg', '5 mg'],
  ['small letters within small ones', `5${'<small>'.repeat(9)}0${'</small>'.repeat(9)} mg`, '50 mg'],
  ['what turns letters around', '<bdo dir="rtl">12</bdo>&#x202e;34&#x202c; mg', '1234 mg'],
])('%s: a mail says what was read', async (_, html, text) => {
  // The mail is markup and has to lose its tags before it can be compared, while the other two are
  // already text. Taking it out by name leaves just those two in `found`.
  const { mail, ...found } = await page.evaluate(
    async html => ({
      mail: await reading.mailed(html),
      received: await reading.received(html),
      asText: await reading.asText(html),
    }),
    html,
  )
  // U+202C only ends a change of direction and does nothing without a sign that began one, so it
  // may remain. U+202E, which turns the letters after it, is not taken out here and would make the
  // comparison fail.
  expect(mail.replace(/<[^>]*>|\u202c/g, '')).toBe(text)
  expect(Object.values(found).map(seen => seen.replace('\u202c', ''))).toEqual([text, text])
  // The words alone wouldn't show what a mail program might make of the markup. A fallback inside
  // `object` or `rp` appears where the element is unknown, `bdo` turns its letters, and a size in
  // `rem` hangs on a root size that the receiving program sets.
  expect(mail).not.toMatch(/object|rp>|bdo|x:y|\drem/)
})

test('a received text is read on a light page and on a dark one', async () => {
  const html =
    '<p style="color: rgb(0, 0, 0)">a<i style="color: white">b</i><b style="color: rgb(250, 0, 0)">c</b></p>' +
    '<table><tbody><tr><td style="background-color: navy"><i style="color: white">d</i></td></tr></tbody></table>' +
    '<b style="background-color: rgb(0, 0, 99)">e</b><b style="background-color: rgb(255, 220, 99)">f</b>'
  const colours = await page.evaluate(async html => {
    const content = await reading.createContentElement(html)
    return Array.from(content.querySelectorAll<HTMLElement>('p, i, b'), ({ style }) => style.color)
  }, html)
  // In the order of the elements p, i, b, i, b, b. Black and white without a ground are dropped,
  // as each would vanish on one of the two pages; the red stays. On a marked ground a fixed colour
  // is needed: white on navy is kept, and e and f, which named none, get white on dark blue and
  // black on light yellow.
  expect(colours).toEqual(['', '', 'rgb(250, 0, 0)', 'rgb(255, 255, 255)', 'rgb(255, 255, 255)', 'rgb(0, 0, 0)'])
})

test('a long text is cleaned in pieces, between which the page goes on', async () => {
  const { turns, lines, last } = await page.evaluate(async () => {
    const lines = Array.from({ length: 40_000 }, (_, i) => `<p><span style="color: red">Line</span> ${i}</p>`)
    // A timer can fire only when the running script gives the thread back. If all were cleaned in
    // one go, `turns` would still be 0 at the end, so the count tells how often the page got its
    // turn.
    let turns = 0
    const timer = setInterval(() => turns++)
    const content = await reading.createContentElement(`<blockquote>${lines.join('')}</blockquote>`)
    clearInterval(timer)
    const found = [...content.querySelectorAll('blockquote p')].map(line => line.textContent)
    // A line counts only if it stands at the index that it names, so one lost or doubled line
    // shifts all after it and lowers the number. Surplus lines at the end wouldn't lower it, but
    // would change `last`.
    return { turns, lines: found.filter((line, i) => line === `Line ${i}`).length, last: found.at(-1) }
  })
  expect([lines, last]).toEqual([40_000, 'Line 39999'])
  expect(turns).toBeGreaterThan(5)
})

test('what stands in notes around one another is put in line at once, however many there are', async () => {
  const [notes, moved] = await page.evaluate(async () => {
    // The browser's own method is kept aside, because the wrapper has to call it and the shared
    // page must have it back for the tests that follow.
    const { replaceWith } = Element.prototype
    let moved = 0
    // A `function` and not an arrow, since `this` has to be the element on which the cleaning code
    // calls it.
    Element.prototype.replaceWith = function (...nodes) {
      moved += nodes.length
      replaceWith.apply(this, nodes)
    }
    const content = await reading.createContentElement(
      `5${'<rt>'.repeat(20)}${'<br>'.repeat(100)}<i style="background: red">0</i>`,
    )
    Element.prototype.replaceWith = replaceWith
    return [content.querySelectorAll('rt').length, moved]
  })
  expect(notes).toBe(0)
  // The innermost note holds 101 nodes, 100 breaks and the `i`. Handing them up one level at a
  // time through 20 notes would move about 2020; moving them once, along with the few nodes of the
  // outer notes, stays under 200.
  expect(moved).toBeLessThan(200)
})

/** `LETTERS=3000` tries so many, in documents of 30. */
const LETTERS = Number(process.env.LETTERS ?? 90)

// Faults are collected instead of failing at the first, so that one run reports on all documents.
// The loop goes in steps of 30 and rounds up: 90 letters are three documents, and 100 would be
// four with 120 letters.
test('letters that are put together by chance have the same words and numbers in their PDF, as far apart', async () => {
  const faults: string[][] = []
  for (let seed = 0; seed < LETTERS; seed += 30) {
    const html = Array.from({ length: 30 }, (_, i) => `${writeLetter(seed + i)}<p>Letter ${seed + i}</p>`).join('')
    // `innerText` leaves out the markers of lists, but the PDF has them as text. For the browser's
    // side, each marker is therefore written into its item: `<li data-point="4.">x` becomes
    // `<li>4. x`. The PDF is made from the HTML without that change, or its numbers would stand
    // there twice.
    const [seen, pdf] = await page.evaluate(
      async ([html, numbered]) => [reading.onPage(numbered), await reading.asPdf(html)],
      [html, html.replace(/<li data-point="(.+?)">/g, '<li>$1 ')],
    )
    // NFKC makes different signs for the same letters equal, such as a ligature and its two
    // letters, or a raised ⁵ and 5. Splitting at any white space ignores where lines end, but a
    // word torn in two or run together with its neighbour still differs.
    const [written, read] = [seen, await outcomeOf(readPdf(Buffer.from(pdf, 'base64')))].map(text =>
      text.normalize('NFKC').trim().split(/\s+/),
    )
    // The first word that differs. A PDF that ends too early is found here too, since `read[i]` is
    // then undefined. One with extra words at its end gives -1, which is why the lengths are
    // compared as well. With `at` 20, the excerpt shows words 15 to 28 of both sides.
    const at = written.findIndex((word, i) => word !== read[i])
    if (at >= 0 || read.length > written.length)
      faults.push([written, read].map(words => words.slice(at - 5, at + 9).join(' ')))
  }
  expect(faults).toEqual([])
})

test('in a PDF, a dose is in one line with its plan also where it is bold', async () => {
  // Each line begins with one dot more than the last, from none to 39, which shifts the places
  // where lines wrap bit by bit. That way the end of a line comes to many different spots in the
  // plans, also right before the bold 2.
  const lines = Array.from({ length: 40 }, (_, i) => `<p>${'.'.repeat(i)}${' 1-0-<b>2</b>'.repeat(30)}</p>`)
  const pdf = await page.evaluate(html => reading.asPdf(html), lines.join(''))
  const text = await outcomeOf(readPdf(Buffer.from(pdf, 'base64')))
  // A plan that was broken would be found as "1-0-" and "2", and the set would hold more than the
  // one whole form. The dots are no part of any match, as each match starts at a digit.
  expect(new Set(text.match(/\d\S*/g))).toEqual(new Set(['1-0-2']))
})
