/*
 * Runs findPages over made-up columns of boxes and checks with isOn that no box is shared between
 * pages or reaches past a page's height.
 */
import { expect, test } from 'vitest'
import { findPages, isOn } from './document-paging'

const line = (top: number, height = 19) => ({ left: 0, right: 100, top, bottom: top + height })
const column = (count: number, top: number, pitch: number) =>
  Array.from({ length: count }, (_, i) => line(top + i * pitch))

test.each([
  ['lines', column(100, 0.5, 20), 2],
  ['lines that are so close that they reach into each other', column(200, -1.5, 16), 3],
  ['columns without a common gap', [...column(100, 0, 20), ...column(100, 8, 20)], 2],
  ['three of them', [...column(100, 0, 20), ...column(100, 7, 20), ...column(100, 14, 20)], 2],
  ['a tall picture beside a text', [...column(100, 0, 20), line(30, 1080)], 3],
])('%s: each stands whole on one page, and pages are full', (_, lines, count) => {
  const pages = findPages(lines)
  expect(pages).toHaveLength(count)
  for (const each of lines) {
    const [page, ...others] = pages.filter(page => isOn(page, each))
    // A box on no page fails as well: page is then undefined, and the next line throws.
    expect(others).toEqual([])
    expect(each.bottom - page.start).toBeLessThanOrEqual(1080.5)
  }
})

test('what stands side by side stays on one page: a name and its value, a number and its power', () => {
  // Only the middle box crosses 1080, so the cut moves up to 1064; the centre of the first, 1066,
  // lies below that, which pulls the page start on to 1058.
  const row = [line(1058, 16), line(1064), line(1060, 15)]
  expect(findPages([...column(52, 0, 20), ...row, line(1090)]).map(({ start }) => start)).toEqual([0, 1058])
})
