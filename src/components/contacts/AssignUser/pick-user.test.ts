/*
 * Checks pickUser row by row, with users written as ids between blanks: replacing, removing,
 * ignoring and emptying.
 */
import { expect, it } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { pickUser } from './pick-user'

const user = (id: string) => ({ id, updatedAt: 0, accountType: AccountType.Private, deleted: id === 'gone' })

it.each([
  ['', 'a', 1, 'a'],
  ['a', 'b', 1, 'b'],
  ['a b c', 'd', 3, 'a b d'],
  ['a b c', 'b', 3, 'a c'],
  ['a', 'gone', 3, 'a'],
  ['a b', undefined, 3, ''],
])('[%s], %s of at most %i: [%s]', (picked, id, max, expected) => {
  // Splitting an empty string gives one empty id; the filter drops it.
  const before = picked.split(' ').filter(Boolean).map(user)
  expect(
    pickUser(before, id ? user(id) : undefined, max)
      .map(one => one.id)
      .join(' '),
  ).toBe(expected)
})
