/*
 * Cuts five items at various numbers of places, from more than needed down to one, which leaves
 * room for the menu alone.
 */
import { expect, it } from 'vitest'
import { splitButtons } from './split-buttons'

const ITEMS = ['a', 'b', 'c', 'd', 'e']

it.each([
  [6, 'abcde', ''],
  [5, 'abcde', ''],
  [4, 'abc', 'de'],
  [3, 'ab', 'cde'],
  [1, '', 'abcde'],
])('a bar with %i places shows %s and has %s in its menu', (places, shown, hidden) => {
  const split = splitButtons(ITEMS, places)
  expect([split.shown.join(''), split.hidden.join('')]).toEqual([shown, hidden])
})
