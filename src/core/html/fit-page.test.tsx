/*
 * Checks where addresses in cells may break and at which scale wide tables and reports fit a page,
 * with made-up widths in place of a real layout.
 */
import { expect, test } from 'vitest'
import { fitPage, loosenAddresses } from './fit-page'

// In `2031/17` and `10/20` the slash stands between digits and gets no place to break;
// `Potassium/Sodium` has 16 characters, too few for the 30 that count as long.
test.each([
  ['<td>https://example.org/lab-2031/17.25?a=10/20</td>', 'https://|example.|org/|lab-|2031/17.25?|a=|10/20'],
  ['<td>1000000000000000000000000000000000000000.55</td>', '1000000000000000000000000000000000000000.55'],
  ['<td>Potassium/Sodium 140</td>', 'Potassium/Sodium 140'],
  ['<td><pre>https://example.org/guideline/columns/</pre></td>', 'https://example.org/guideline/columns/'],
])('%s may be broken between words, never within a number', (cell, expected) => {
  const table = document.createElement('table')
  table.innerHTML = `<tbody><tr>${cell}</tr></tbody>`
  loosenAddresses(table)
  // A `wbr` has no text, so `textContent` would not show it.
  for (const place of table.querySelectorAll('wbr')) place.replaceWith('|')
  expect(table.textContent).toBe(expected)
})

test.each([
  ['a report', '<pre></pre>', 1000, 0.7],
  ['a text of long lines', `<pre>K   4.1<br>${'word '.repeat(99)}</pre>`, 9000, null],
  ['a report of very many columns', `<pre>${'K   4.1   '.repeat(20)}</pre>`, 1750, 0.4],
  ['a table', '<table></table>', 9000, 0.08],
  ['a table with a text of long lines', '<table><tbody><tr><td><pre></pre></td></tr></tbody></table>', 9000, null],
])('%s fits on a page and can be read there', (_, html, width, scale) => {
  const root = document.createElement('div')
  root.innerHTML = html
  for (const element of root.querySelectorAll<HTMLElement>('table, pre')) {
    // Once a `pre` may wrap, the element measures 700 like the page, its scale is 1 and `shrink`
    // isn't called.
    const isBroken = () =>
      [element, ...element.querySelectorAll('pre')].some(part => part.style.whiteSpace === 'pre-wrap')
    element.getBoundingClientRect = () => new DOMRect(0, 0, isBroken() ? 700 : width, 20)
  }
  const scales: number[] = []
  // 700 / 1750 gives 0.4, below the limit for breaking lines, yet wide columns stay whole and are
  // shrunk.
  fitPage(root, 700, (_, scale) => scales.push(Number(scale.toFixed(2))))
  expect(scales).toEqual(scale === null ? [] : [scale])
})
