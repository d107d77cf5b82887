import { expect, test } from 'vitest'
import { keepNumbersWhole } from './whole-numbers'

test.each([
  ['<td>Ramipril 1-0-1, from 2031-05-14</td>', 'Ramipril [1-0-1], from [2031-05-14]'],
  ['<td>3.5-5.1 mmol/l; <b>0,4–1,2</b></td>', '[3.5-5.1] mmol/l; [0,4–1,2]'],
  ['<th>12 500 units, 1\u2009245\u2009000.5/µl</th>', '[12 500] units, [1\u2009245\u2009000.5]/µl'],
  ['<td>50 mg 100 ml, 4 times, 17.25, -5, T-2031</td>', '50 mg 100 ml, 4 times, 17.25, -5, T-2031'],
  ['<td><pre>1-0-1</pre></td>', '1-0-1'],
])('in %s each number stands in one line', (cell, expected) => {
  const table = document.createElement('table')
  table.innerHTML = `<tbody><tr>${cell}</tr></tbody>`
  for (let i = 0; i < 2; i++) keepNumbersWhole(table)
  for (const whole of table.querySelectorAll('.wholeNumber')) whole.replaceWith(`[${whole.textContent}]`)
  expect(table.textContent).toBe(expected)
})

test('a row of digits without an end holds nothing up', () => {
  const table = document.createElement('table')
  table.innerHTML = `<tbody><tr><td>${'1'.repeat(200_000)} ${'1 '.repeat(100_000)}${'1.'.repeat(100_000)}${'1-'.repeat(100_000)}</td></tr></tbody>`
  const start = performance.now()
  keepNumbersWhole(table)
  expect(performance.now() - start).toBeLessThan(2000)
})
