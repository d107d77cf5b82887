/*
 * Checks how the filter switches move one another, by folding presses over ALL_FILTERS.
 */
import type { ChatFilters } from 'src/storage/records'
import { expect, it } from 'vitest'
import { ALL_FILTERS, toggleAll, toggleFilter } from './chat-filters'

/**
 * Keys come out in the order of ALL_FILTERS, which the expected strings have to follow.
 */
const offs = (filters: ChatFilters) =>
  Object.entries(filters)
    .filter(([, isOn]) => !isOn)
    .map(([key]) => key)
    .join(' ')

it.each<[(keyof ChatFilters)[], string]>([
  [['calls'], 'calls'],
  [['qmails'], 'qmails allQmails attachments invitations'],
  [['attachments'], 'qmails attachments'],
  [['attachments', 'attachments'], ''],
  [['attachments', 'qmails'], ''],
  [['qmails', 'allQmails', 'attachments', 'invitations'], ''],
])('after a press on %s these are off: %s', (keys, expected) => {
  // For 'attachments' then 'qmails', the first press also turns qmails off, so the second turns
  // the whole group on.
  expect(offs(keys.reduce(toggleFilter, ALL_FILTERS))).toBe(expected)
})

it('one switch turns all off, and all on as soon as one is off', () => {
  const none = toggleAll(ALL_FILTERS)
  expect(offs(none).split(' ')).toHaveLength(10)
  expect(toggleAll(none)).toEqual(ALL_FILTERS)
  expect(toggleAll(toggleFilter(ALL_FILTERS, 'calls'))).toEqual(ALL_FILTERS)
})
