/*
 * Tests the row of contact books, its editor and the dialog that copies books to another device.
 * The stores are plain objects built anew by show, except for the shared job store, whose calls
 * one test clears itself. Texts are looked up by their keys.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { BaseStore } from 'src/core/base/base-store'
import { DeviceKind, DeviceType, OsName } from 'src/core/device/device-facts'
import type { ContactBooksManager as Books } from 'src/stores/contact-books/contact-books-manager'
import type { SearchManager } from 'src/stores/search/search-manager'
import { SearchScope } from 'src/stores/search/search-mode'
import type { SessionStore } from 'src/stores/session/session-store'
import { SearchContext, SessionContext } from '../../contexts'
import { INITIAL_BOOK_NAME } from './book-name'
import { ContactBooksManager } from './ContactBooksManager'
import { SyncContactBooksModal } from './SyncContactBooksModal/SyncContactBooksModal'

afterEach(cleanup)

/**
 * The device in use: neither synchronising nor a favourite, so by default its books are not
 * copied.
 */
const device = {
  deviceId: 'own',
  name: 'Own',
  type: DeviceType.Normal,
  isSyncEnabled: false,
  lastOnlineCheck: 0,
  kind: DeviceKind.Unknown,
  os: OsName.Unknown,
}
/**
 * Shared by all renderings, so its calls add up until they are cleared.
 */
const jobsManagerStore = {
  getSyncContactBooksJobs: vi.fn(() => ['job']),
  savePendingJobs: vi.fn(async () => undefined),
}

function show(
  count: number,
  state: Partial<Books> = {},
  scope = SearchScope.Contacts,
  current = device,
  content = <ContactBooksManager />,
) {
  // The first book has the initial name, the others are called Book 1, Book 2 and so on.
  const books = Array.from({ length: count }, (_, position) => ({
    oData: { id: `b${position}`, name: position ? `Book ${position}` : INITIAL_BOOK_NAME, icon: 0, position },
  }))
  // The second device, the only one listed as online; the dialog offers it as Phone.
  const other = { ...device, deviceId: 'other', name: 'Phone' }
  // `state` is spread last, so a test can replace any of these, such as confirmEdit. Seven books
  // count as full here.
  const manager = {
    oContactBooks: new Map(books.map(book => [book.oData.id, book])),
    cSortedContactBooks: books,
    cActiveContactBook: books[0],
    cCanCreateContactBook: count < 7,
    setActiveContactBookId: vi.fn(),
    confirmEdit: vi.fn(async () => undefined),
    closeSync: vi.fn(),
    ...state,
  }
  const session = {
    contactBooksManagerStore: manager,
    devicesStore: {
      cCurrentDevice: current,
      oDevices: new Map([current, other].map(one => [one.deviceId, one])),
      oOnlineDevices: ['other'],
    },
    jobsManagerStore,
    userSettingsStore: { oUse24HourTime: true },
  }
  const search = { oActiveScope: scope, scopes: new Map(), setActiveScope: vi.fn() }
  render(
    <SessionContext value={session as unknown as SessionStore}>
      <SearchContext value={search as unknown as SearchManager}>{content}</SearchContext>
    </SessionContext>,
  )
  return { manager, search }
}

it.each([
  ['several books', 3, SearchScope.Contacts, 'create rename delete sync'],
  ['one book', 1, SearchScope.Contacts, 'create rename sync'],
  ['as many as there can be', 7, SearchScope.Contacts, 'rename delete sync'],
  ['the directory', 3, SearchScope.Directory, 'create sync'],
])('the menu of %s', (_name, count, scope, expected) => {
  show(count, {}, scope)
  fireEvent.click(screen.getByRole('button', { name: 'buttons.more_options' }))
  // The pattern has no end, so it also finds the entry for synchronising, whose key ends in
  // `books`.
  const entries = screen.getAllByText(/^buttons\.\w+_contact_book/)
  // Takes the first word after the dot: `buttons.rename_contact_book` gives `rename`. Joining the
  // words checks the order of the entries too.
  expect(entries.map(entry => /\.([a-z]+)/.exec(entry.textContent)?.[1]).join(' ')).toBe(expected)
})

// In the contacts scope the open book is active and its tab has no click handler. In the directory
// no tab is active, so the same press selects the book and switches the scope back.
it('a press on the open book does something only while the directory is shown', () => {
  const open = () => fireEvent.click(screen.getByRole('button', { name: INITIAL_BOOK_NAME }))
  const first = show(2)
  open()
  expect(first.search.setActiveScope).not.toHaveBeenCalled()
  cleanup()
  const second = show(2, {}, SearchScope.Directory)
  open()
  expect(second.search.setActiveScope).toHaveBeenCalledWith(SearchScope.Contacts)
  expect(second.manager.setActiveContactBookId).toHaveBeenCalledWith('b0')
})

it('a book takes a name of one letter, but none of blanks', () => {
  // The value `true` stands for a new book, so the row gives way to an editor with an empty name.
  const { manager } = show(2, { oEditContactBookId: true })
  const name = screen.getByRole('textbox')
  fireEvent.change(name, { target: { value: '  ' } })
  fireEvent.submit(name)
  expect(manager.confirmEdit).not.toHaveBeenCalled()
  fireEvent.change(name, { target: { value: 'X' } })
  fireEvent.submit(name)
  // The icon comes before the name. It is 1 because a new book starts with the first icon. Exactly
  // one call also shows that the blank name above was not let through.
  expect(manager.confirmEdit).toHaveBeenCalledExactlyOnceWith(1, 'X')
})

it('a book that the disk refuses is told of', async () => {
  const tell = vi.spyOn(BaseStore, 'emitError').mockReturnValue()
  show(2, { oEditContactBookId: true, confirmEdit: () => Promise.reject(new Error('disk full')) })
  const name = screen.getByRole('textbox')
  fireEvent.change(name, { target: { value: 'X' } })
  fireEvent.submit(name)
  // The rejected promise is handled later than the submit, hence the wait.
  await vi.waitFor(() => expect(tell).toHaveBeenCalledOnce())
})

// Either condition is enough: synchronising switched on, or a device type that marks a favourite.
// The last column is the number of times jobs are saved.
it.each([
  ['does not copy its books', device, 0],
  ['that synchronises copies its books', { ...device, isSyncEnabled: true }, 1],
  ['that is the favourite copies its books', { ...device, type: DeviceType.AutoAssignedFavorite }, 1],
])('a device %s', (_name, current, expected) => {
  // The rows share the job store, and show doesn't clear it.
  jobsManagerStore.savePendingJobs.mockClear()
  show(2, {}, SearchScope.Contacts, current, <SyncContactBooksModal />)
  fireEvent.click(screen.getByRole('button', { name: 'Phone' }))
  fireEvent.click(screen.getByRole('button', { name: 'buttons.ok' }))
  expect(jobsManagerStore.savePendingJobs).toHaveBeenCalledTimes(expected)
  // Either the jobs are saved or one notice appears: with 0 expected saves there is 1 notice, with
  // 1 there is none.
  expect(screen.queryAllByText('content.descriptions.not_trusted_device_for_sinc')).toHaveLength(1 - expected)
})
