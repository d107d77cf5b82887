/*
 * Tests the grid's logic without drawing anything: restoring a saved column order, moving a
 * column, choosing rows and filtering texts. The functions take plain values and return new ones,
 * so each case just compares results.
 */
import { expect, it } from 'vitest'
import { QidoGridField, restoreOrder } from './grid-columns'
import { chooseAll, dragRows, pressRow } from './row-selection'
import { type ColumnFilter, isFilterEmpty, passesFilter } from './text-filter'
import { moveColumn } from './use-column-move'

const FIELDS = Object.values(QidoGridField)
const without = (field: string) => FIELDS.filter(other => other !== field)

// Each case has a name, a saved order and the order expected. A missing column goes behind its
// nearest earlier neighbour; the first column has none, so it lands at the end.
it.each<[string, string[], string[]]>([
  ['none', [], FIELDS],
  ['one that lacks a column', without('author'), FIELDS],
  [
    'one that lacks the first',
    without('patientLastFirstName'),
    [...without('patientLastFirstName'), 'patientLastFirstName'],
  ],
  [
    'one with names that are gone or twice',
    ['old', 'gender', 'gender', ...without('gender')],
    ['gender', ...without('gender')],
  ],
])('a saved order: %s', (_, saved, expected) => {
  expect(restoreOrder(saved)).toEqual(expected)
})

it('a column is let go between the middles of its neighbours', () => {
  const middles = [
    ['a', 10],
    ['b', 30],
    ['c', 50],
  ] as const
  // The moved column's own middle is left out. At 29 no other middle is passed, at 31 only that of
  // b, at 99 both.
  const move = (x: number) => moveColumn(middles, 'a', x).join('')
  expect([move(5), move(29), move(31), move(99)]).toEqual(['abc', 'abc', 'bac', 'bca'])
})

/**
 * Deliberately not alphabetical, so a range taken by name instead of by position would fail.
 */
const SHOWN = ['d', 'a', 'c', 'b']
const choose = (...uids: string[]) => Object.fromEntries(uids.map(uid => [uid, true]))

it('Shift chooses the rows between two as they are shown, in place of the others', () => {
  const press = { isToggle: false, isRange: false }
  const first = pressRow({ selection: choose('x'), anchor: null }, SHOWN, { ...press, uid: 'c' })
  expect(first).toEqual({ selection: choose('c'), anchor: 'c' })
  // From c at index 2 back to d at index 0 gives d, a and c. The anchor stays at c, so another
  // Shift press would measure from there again.
  const range = pressRow(first, SHOWN, { ...press, uid: 'd', isRange: true })
  expect(range).toEqual({ selection: choose('d', 'a', 'c'), anchor: 'c' })
  // The row that it began with is on another page, or filtered out.
  const lost = pressRow({ selection: choose('x'), anchor: 'x' }, SHOWN, { uid: 'a', isToggle: true, isRange: true })
  // With x not among the shown rows the range is empty, so the press falls back to a toggle: x
  // stays, a is added and becomes the anchor.
  expect(lost).toEqual({ selection: choose('x', 'a'), anchor: 'a' })
})

it('dragging back up chooses the same rows, and all are those that are shown', () => {
  // Unlike a range made with Shift, a drag leaves the anchor where it ended.
  expect(dragRows(SHOWN, 'b', 'a')).toEqual({ selection: choose('a', 'c', 'b'), anchor: 'a' })
  expect(chooseAll(SHOWN, true).selection).toEqual(choose(...SHOWN))
  expect(chooseAll(SHOWN, false)).toEqual({ selection: {}, anchor: null })
})

// Each case pairs a filter with those of the four texts that it lets through. In the last one the
// blank condition is ignored, so only "not equals mr" decides.
it.each<[ColumnFilter, string[]]>([
  [
    ['CT', ''],
    ['CT', ''],
  ],
  [[], []],
  [
    {
      isOr: false,
      conditions: [
        { operator: 'contains', text: 'C' },
        { operator: 'not_contains', text: 'sr' },
      ],
    },
    ['CT'],
  ],
  [
    {
      isOr: true,
      conditions: [
        { operator: 'equals', text: 'mr' },
        { operator: 'starts_with', text: 'ct,' },
      ],
    },
    ['CT, SR', 'MR'],
  ],
  [
    {
      isOr: true,
      conditions: [
        { operator: 'not_equals', text: 'mr' },
        { operator: 'equals', text: ' ' },
      ],
    },
    ['CT', 'CT, SR', ''],
  ],
])('%j lets %j through', (filter, expected) => {
  expect(['CT', 'CT, SR', 'MR', ''].filter(text => passesFilter(text, filter))).toEqual(expected)
  // Holds for these cases because the empty list is the only filter here that lets nothing
  // through.
  expect(isFilterEmpty(filter)).toBe(expected.length === 0)
})
