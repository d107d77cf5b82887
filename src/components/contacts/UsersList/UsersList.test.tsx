/*
 * Renders UsersList with a faked view height of 640, which is ten contact rows of 64, and drives
 * it by setting scrollTop and firing the scroll event by hand. The tests cover damaged contacts,
 * the calls for more at the end, and taking the first contact after the list has been scrolled.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import { LastEventType } from 'src/core/records/message-enums'
import { UsersList } from './UsersList'

afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

const makeContacts = (count: number) =>
  Array.from({ length: count }, (_, i) => {
    // Numbers from 1e15 on are still exact and print without an exponent, so the ids are distinct
    // strings of digits.
    return { id: String(1e15 + i), updatedAt: 0, accountType: AccountType.Private, name: `Person ${i}` }
  })

it('a damaged contact takes no other with it, and a damaged event not even its contact', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(640)
  const [first, second, third] = makeContacts(3)
  // The event has nothing but its type, so its preview fails; the guard around the preview draws
  // nothing, and the row keeps its name.
  const statuses = { updatedAt: 1, lastEvent: { type: LastEventType.Text } as never }
  render(<UsersList items={[{ ...first, statuses }, { ...second, name: {} as never }, third]} />)
  const rows = screen.getAllByRole('listitem').map(({ textContent }) => textContent)
  expect(rows).toEqual(['Person 0', 'content.descriptions.entry_not_shown', 'Person 2'])
})

it('asks for more once each time that the end comes into view, whatever becomes of it', () => {
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(640)
  const onReachEnd = vi.fn(async () => Promise.reject(new Error('offline')))
  const list = (count: number) => <UsersList items={makeContacts(count)} onReachEnd={onReachEnd} />
  const { rerender } = render(list(100))
  const scrollTo = (top: number) => {
    const scroller = screen.getByRole('list').parentElement!
    scroller.scrollTop = top
    fireEvent.scroll(scroller)
  }
  screen.getByText('Person 0')
  expect(onReachEnd).not.toHaveBeenCalled()

  // This is 5760, the very end. Ten pixels back, at 5750, the last row (6336 to 6400) is still in
  // view, so the second scroll is no new arrival.
  scrollTo(100 * 64 - 640)
  scrollTo(100 * 64 - 650)
  screen.getByText('Person 99')
  expect(onReachEnd).toHaveBeenCalledTimes(1)

  // Thirty more rows put the end out of view, so growing alone asks for nothing; the scroll to
  // 7680 does.
  rerender(list(130))
  expect(onReachEnd).toHaveBeenCalledTimes(1)
  scrollTo(130 * 64 - 640)
  expect(onReachEnd).toHaveBeenCalledTimes(2)
  // Ten rows fill the view and two more are drawn above it, however long the list is.
  expect(screen.getAllByRole('listitem').length).toBeLessThan(16)
})

it('the first contact is the list’s, not the first of those who are drawn further down', () => {
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(640)
  const open = vi.fn<(contact: { name?: string }) => void>()
  const items = makeContacts(100)
  const { rerender } = render(<UsersList items={items} onItemClick={open} />)
  const scroller = screen.getByRole('list').parentElement!
  // 3000 / 64 is about 46.9, so with two extra rows drawing starts at index 44.
  scroller.scrollTop = 3000
  fireEvent.scroll(scroller)
  expect(screen.queryByText('Person 0')).toBeNull()
  rerender(<UsersList items={items} onItemClick={open} first="open" />)
  // The rerender only set scrollTop back to 0; this event tells the virtualizer, and the render
  // that follows clicks the first contact.
  fireEvent.scroll(scroller)
  expect(open.mock.calls[0][0].name).toBe('Person 0')
})
