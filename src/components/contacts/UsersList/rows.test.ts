/*
 * Checks buildRows with and without a name getter, on names chosen for their case, an empty one
 * and a repeated initial.
 */
import { expect, it } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { buildRows } from './rows'

const contacts = ['adams', 'Alt', 'Berg', '', 'Ali'].map((name, i) => ({
  id: String(i),
  updatedAt: 0,
  accountType: AccountType.Private,
  name,
}))
const show = (rows: ReturnType<typeof buildRows>) => rows.map(row => (typeof row === 'string' ? row : row.name))

// Case is ignored, so adams and Alt share one A. The empty name falls under *, and Ali gets a
// second A because only the initial just before counts.
it('an initial stands before the first of those who share it, in the given order', () => {
  expect(show(buildRows(contacts, ({ name }) => name ?? ''))).toEqual([
    'A',
    'adams',
    'Alt',
    'B',
    'Berg',
    '*',
    '',
    'A',
    'Ali',
  ])
  expect(show(buildRows(contacts))).toEqual(['adams', 'Alt', 'Berg', '', 'Ali'])
})
