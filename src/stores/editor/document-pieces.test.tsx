/*
 * Puts markup into the page and reads which lines readDecoration collects for its b element on the
 * way up through the ancestors.
 */
import { expect, test } from 'vitest'
import { readDecoration } from './document-pieces'

const THROUGH = 'style="text-decoration-line: line-through"'

test.each([
  [`<p ${THROUGH}><b>50 mg</b></p>`, 'line-through'],
  [`<del ${THROUGH}><p><b>50 mg</b></p></del>`, 'line-through'],
  [
    `<table><tbody><tr ${THROUGH}><td><p><b style="text-decoration-line: underline">50 mg</b></p></td></tr></tbody></table>`,
    'underline line-through',
  ],
  [`<p ${THROUGH}><i style="display: inline-block"><b>50 mg</b></i></p>`, ''],
  [`<p><s ${THROUGH}>50 mg</s> <b>25 mg</b></p>`, ''],
])('the dose of %s is struck out where a browser shows it so', (html, lines) => {
  document.body.innerHTML = html
  // The set keeps the order of the walk: the element's own underline comes before the row's
  // line-through.
  expect([...readDecoration(document.querySelector('b')!, window)].join(' ')).toBe(lines)
})
