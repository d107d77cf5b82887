/*
 * Builds long markup from small repeated pieces and checks which side of the work limit
 * `isTooComplex` puts it on. The first list holds big but ordinary content that has to stay
 * readable, the second holds markup that costs too much by its depth, its number of tags or its
 * lost order. Only strings are handled, so no browser parses them here.
 */
import { expect, it } from 'vitest'
import { isTooComplex } from './html-complexity'

const times = (count: number, make: (i: number) => string) => Array.from({ length: count }, (_, i) => make(i)).join('')
/**
 * The ids differ because a parser keeps no more than three equal formatting elements to open anew.
 * The nth one costs about n times n, so a little over 300 in one another pass the limit of 1e7.
 */
const openings = (count: number) => times(count, i => `<b id="${i}">`)
const closings = (count: number) => '</b>'.repeat(count)
/**
 * A `span` isn't formatting, so depth alone counts: at 400, each tag or comment inside costs about
 * 400 * 400 * 0.04 = 6400.
 */
const within = (depth: number, text: string) => '<span>'.repeat(depth) + text + '</span>'.repeat(depth)

// The first table comes to about 8.3 million of the 10 million allowed, so slightly higher weights
// would refuse it.
it.each([
  [
    'a table of 200000 cells',
    `<table><tbody>${times(20_000, () => `<tr>${'<td><b>5.2</b></td>'.repeat(10)}</tr>`)}</tbody></table>`,
  ],
  [
    'a table of 200000 cells with their widths',
    `<table><tbody>${times(20_000, () => `<tr>${'<td style="width: 10%">5.2</td>'.repeat(10)}</tr>`)}</tbody></table>`,
  ],
  ['100000 marked words', `<p>${'<span style="color: red"><b>word</b></span>, '.repeat(100_000)}</p>`],
  ['large pictures', `<p><img src="data:image/png;base64,${'a'.repeat(10_000_000)}"><br></p>`],
  [
    'tags in attributes, comments and styles',
    `${'<p title="<b>">a</p><!-- <b> --><style>/* <b> */</style>'.repeat(10_000)}`,
  ],
  [
    'drawings and formulas',
    '<svg viewBox="0 0 1 1"><title>a</title><path d="M0 0"></path></svg><math><mi>x</mi></math>'.repeat(10_000),
  ],
  [
    'a mail of 50 answers',
    '<blockquote><div>'.repeat(50) + `${'<p><span>word</span></p>'.repeat(60)}</div></blockquote>`.repeat(50),
  ],
  ['letters that look like tags', '5 < 6 <3 '.repeat(100_000)],
  ['a short text that nobody has closed', '<ul><li><b>a<li><i>b</ul><br/><p class=x>c'.repeat(20)],
])('%s are read', (_, html) => {
  expect(isTooComplex(html)).toBe(false)
})

// Half a million plain paragraphs would cost about 8 million and pass; their `style` adds 12 each,
// which makes 14 million.
it.each([
  ['elements that are opened anew', `<p>${openings(1000)}${'<p>x'.repeat(1000)}`],
  ['the same, in good order', `<p>${openings(400)}${'<p>x</p>'.repeat(1500)}${closings(400)}</p>`],
  ['elements in one another', `${'<div>'.repeat(50_000)}${'</div>'.repeat(50_000)}`],
  ['small parts of a text within 400 elements', `<p>${within(400, '<bdi>1</bdi> '.repeat(50_000))}</p>`],
  ['comments there', `<p>${within(400, '1 <!---->'.repeat(50_000))}</p>`],
  ['comments there that no browser has written', `<p class=x>${within(400, '1 <!>'.repeat(50_000))}</p>`],
  ['a tag of attributes', `<p ${times(1_000_000, i => `a${i} `)}>`],
  ['four million line breaks', '<br>'.repeat(4_000_000)],
  ['half a million unknown elements', '<x></x>'.repeat(500_000)],
  ['half a million styles', '<p style="color: red">a</p>'.repeat(500_000)],
  ['end tags in a comment', `<p>${openings(500)}${'<!----!><!-- </b> -->'.repeat(500)}${'<p>x'.repeat(2000)}`],
  ['end tags in an attribute', `<p>${openings(500)}<i title='${closings(500)}'></i>${'<p>x'.repeat(2000)}`],
  ['end tags in a style', `<p>${openings(500)}<style>${closings(500)}</style>${'<p>x'.repeat(2000)}`],
  ['end tags of others', `<p>${times(1000, i => `<b id="${i}"></i>`)}${'<p>x'.repeat(1000)}`],
  ['tags behind what is no style', `<svg><style title="</style>">${'<p><b>'.repeat(5000)}`],
])('%s are too much', (_, html) => {
  expect(isTooComplex(html)).toBe(true)
})
