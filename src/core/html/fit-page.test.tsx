import { expect, test } from 'vitest'
import { loosenAddresses } from './fit-page'

test.each([
  ['<td>https://example.org/lab-2031/17.25?a=10/20</td>', 'https://|example.|org/|lab-|2031/17.25?|a=|10/20'],
  ['<td>1000000000000000000000000000000000000000.55</td>', '1000000000000000000000000000000000000000.55'],
  ['<td>Potassium/Sodium 140</td>', 'Potassium/Sodium 140'],
  ['<td><pre>https://example.org/guideline/columns/</pre></td>', 'https://example.org/guideline/columns/'],
])('%s may be broken between words, never within a number', (cell, expected) => {
  const table = document.createElement('table')
  table.innerHTML = `<tbody><tr>${cell}</tr></tbody>`
  loosenAddresses(table)
  for (const place of table.querySelectorAll('wbr')) place.replaceWith('|')
  expect(table.textContent).toBe(expected)
})
