/*
 * Compares the order that is kept up to date step by step with a full sort of the same contacts,
 * and counts how often contacts were compared and prepared on the way.
 */
import { expect, it, vi } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { ChangingContacts } from '../contact-books/changing-contacts'
import type { SearchContact } from '../contacts/contacts-store'
import { ContactOrder } from './contact-order'

const MANY = 4000
const make = (id: string, updatedAt: number): SearchContact => ({
  ...{ id, updatedAt, accountType: AccountType.Private },
  statuses: { unreadCount: updatedAt & 3 },
})
const newestFirst = (a: SearchContact, b: SearchContact) => b.updatedAt - a.updatedAt

it('contacts that come, change or go find their places; of thousands of others, few are compared', () => {
  // 7919 and 4000 share no factor, so each time from 0 to 3999 comes once, in mixed order: 0,
  // 3919, 3838 and so on. Without ties only one order is right.
  const times = Array.from({ length: MANY }, (_, i) => (i * 7919) % MANY)
  const contacts = new ChangingContacts()
  times.forEach((time, i) => contacts.set(String(i), make(String(i), time)))
  const compare = vi.fn(newestFirst)
  const prepare = vi.fn()
  const order = new ContactOrder()
  const sort = () => order.sort(contacts, compare, prepare)
  const isRight = () => {
    expect(sort()).toEqual([...contacts.values()].sort(newestFirst))
    expect(order.unreadCount).toBe([...contacts.values()].reduce((sum, { updatedAt }) => sum + (updatedAt! & 3), 0))
  }
  isRight()
  compare.mockClear()
  prepare.mockClear()

  contacts.set('5', make('5', MANY + 1)) // to the beginning
  contacts.set('6', make('6', -1)) // to the end
  contacts.set('new', make('new', MANY / 2 + 0.5))
  contacts.delete('7')
  isRight()
  contacts.delete('8')
  isRight()
  // A binary search among some 4000 contacts takes at most 12 comparisons, so three placed
  // contacts need about 36; removals need none.
  expect(compare.mock.calls.length).toBeLessThan(100)
  expect(prepare).toHaveBeenCalledTimes(3)

  // Another compare function makes the order start anew.
  const byId = (a: SearchContact, b: SearchContact) => Number(a.id < b.id) - Number(a.id > b.id)
  expect(order.sort(contacts, byId, prepare)).toEqual([...contacts.values()].sort(byId))
})
