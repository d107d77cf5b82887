/*
 * Drives a SearchManager with its real scopes, while the two search calls of RestApi are mocked
 * and time is faked. The helper start builds the manager around a small session, settings and
 * contact books, and hands back what the tests need to type a phrase and read the active list.
 * Most tests type, let the quiet time pass, and then compare the calls sent, the rows listed or
 * the scope that is open. Unless a test says otherwise, the directory answers with an empty page.
 */
import { observable } from 'mobx'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { RestApi } from 'src/api/rest-api'
import { AccountType } from 'src/core/accounts/account-types'
import { LocalEvents, LocalEventType } from 'src/core/base/local-events'
import type { SearchedUser } from 'src/core/records/remote-records'
import { appendCheckDigit } from 'src/core/accounts/user-id'
import type { SearchContact } from '../contacts/contacts-store'
import type { RootStore } from '../root-store'
import type { SessionStore } from '../session/session-store'
import { adaptRemoteFilters } from './remote-scope-store'
import type { SearchDirectory } from './search-directory'
import { SearchManager } from './search-manager'
import { type SearchMode, SearchModeType, SearchScope } from './search-mode'

/**
 * Handed to the manager as its quiet time, so advancing the clock by this much fires a pending
 * search exactly once.
 */
const QUIET_MS = 500
const { Chats, Contacts, Directory } = SearchScope

const searchUsers = vi.spyOn(RestApi, 'searchUsers')
const searchUsersByCompany = vi.spyOn(RestApi, 'searchUsersByCompany')
const report = vi.fn()

/**
 * The check digit matters: addPage drops rows whose id fails validateUserId, so plain numbers
 * would never be listed.
 */
const idOf = (index: number) => appendCheckDigit(String(100_000_000_000_000 + index))
const rowOf = (index: number): SearchedUser => ({
  quorl_id: idOf(index),
  account_type: AccountType.Private,
  name: `Name ${index}`,
})
type Answer = Awaited<ReturnType<typeof RestApi.searchUsers>> & { success: true }
/**
 * By default the total equals the rows given, so the list is complete after one page and loadMore
 * sends nothing.
 */
const answer = (items: SearchedUser[], total = items.length): Answer => ({
  success: true,
  code: 200,
  data: { items, total },
  errors: [],
})
/**
 * The name serves as key and id too, so a contact can be recognised by its name alone.
 */
const contactsOf = (...names: string[]) =>
  new Map(
    names.map(name => [name, { id: name, name, updatedAt: 0, accountType: AccountType.Private } as SearchContact]),
  )

let managers: SearchManager[]
// The mocks are reset because answers queued or calls counted in one test would otherwise reach
// the next. A company search has no default answer, so a test that needs one has to set it.
beforeEach(() => {
  vi.useFakeTimers()
  managers = []
  searchUsers.mockReset().mockResolvedValue(answer([]))
  searchUsersByCompany.mockReset()
  report.mockReset()
  LocalEvents.subscribe({ type: LocalEventType.Error, callback: report })
})
afterEach(() => {
  // Managers go while the clock is still faked, so that destroy clears a pending quiet timer on
  // the same clock that created it.
  for (const manager of managers) manager.destroy()
  LocalEvents.unsubscribe({ type: LocalEventType.Error, callback: report })
  vi.useRealTimers()
})

/**
 * The first key of books is the contact book open at the start; without books there is none. A
 * manager made here is destroyed after the test.
 */
function start(mode: Partial<SearchMode> = {}, books: Record<string, string[]> = {}, chats: string[] = []) {
  // With deep switched off MobX tracks the properties by reference and leaves the maps as they
  // are. Changing the active book is still noticed.
  const contactBooks = observable(
    {
      oChats: contactsOf(...chats),
      cSortedContactBooks: Object.entries(books).map(([id, names]) => ({
        oData: { id },
        oMembers: contactsOf(...names),
      })),
      oActiveContactBookId: Object.keys(books)[0],
      setActiveContactBookId(id: string) {
        contactBooks.oActiveContactBookId = id
      },
    },
    {},
    { deep: false },
  )
  const session = {
    oToken: 'token',
    cPrivateRestData: { type: 'Private', locale: 'en' },
    userSettingsStore: { oLastNameIsFirst: true, oInterfaceLanguage: 'en' },
    contactBooksManagerStore: contactBooks,
  } as unknown as SessionStore
  const settingsStore = {
    oGeneralSettings: { globalAutoSearchStartsAfter: QUIET_MS },
    cPublicRestData: { type: 'Public', locale: 'en' },
  }
  const root = { settingsStore } as unknown as RootStore
  // The mode is spread last, so a test can replace the type or remove the session by passing
  // undefined.
  const manager = new SearchManager({ type: SearchModeType.DashboardUser, session, ...mode }, root)
  managers.push(manager)
  // Undefined in the company mode, which has no directory scope, in spite of the cast.
  const directory = manager.scopes.get(Directory) as SearchDirectory
  // The asynchronous timer call also lets promises run on, so an answer that is already resolved
  // has reached the list when this returns.
  const type = async (phrase: string) => {
    manager.setPhrase(phrase)
    await vi.advanceTimersByTimeAsync(QUIET_MS)
  }
  const listIds = () => manager.cActiveScope.cResults.map(({ id }) => id)
  return { manager, directory, contactBooks, type, listIds }
}

describe('the directory', () => {
  it('is asked from the second letter on, once typing has paused', async () => {
    const { manager, directory, type } = start()
    manager.setActiveScope(Directory)
    await type('a')
    expect([searchUsers.mock.calls.length, directory.cNoCriteria]).toEqual([0, true])
    manager.setPhrase('an')
    // One millisecond short of the quiet time nothing may be sent. The next phrase restarts the
    // wait, which is why 'an' is missing from the calls below.
    await vi.advanceTimersByTimeAsync(QUIET_MS - 1)
    expect(searchUsers).not.toHaveBeenCalled()
    await type('Anna  anna Berg')
    const filters = { sort_by: 'name_sort', sort_order: 'asc', account_type: 'all' }
    const restData = manager.mode.session!.cPrivateRestData
    // The doubled word and the capitals are gone from the phrase, and a signed-in user asks with
    // the private request data.
    expect(searchUsers.mock.calls).toEqual([[30, 0, 'anna berg', SearchModeType.DashboardUser, filters, restData]])
  })

  it('comes page by page to its end; nobody is listed twice', async () => {
    const { manager, directory, type } = start()
    manager.setActiveScope(Directory)
    const people = Array.from({ length: 70 }, (_, index) => rowOf(index))
    searchUsers.mockImplementation(async (limit, offset) => answer(people.slice(offset, offset + limit), people.length))
    await type('an')
    // Every row moves down by one, so the page at offset 30 starts with row 29, which is already
    // listed. It adds 29 new rows, and the page at offset 60 brings the last 11: 30 + 29 + 11 =
    // 70.
    people.unshift(rowOf(99)) // somebody joins while the list is read
    // Two of the five calls fetch something. After them 71 rows have been received out of a total
    // of 71, so the others return without a request.
    for (let page = 0; page < 5; page++) await directory.actions.loadMore()
    expect(searchUsers.mock.calls.map(([, offset]) => offset)).toEqual([0, 30, 60])
    const ids = directory.cResults.map(({ id }) => id)
    expect(ids).toEqual(people.slice(1).map(row => row.quorl_id))
  })

  it('ends where nothing more comes, whatever was counted', async () => {
    const { manager, directory, type } = start()
    manager.setActiveScope(Directory)
    // One row of an alleged 50 leaves the list open. The second request gets the empty default
    // page, which lowers the total to the 1 row received, and the later calls stop there.
    searchUsers.mockResolvedValueOnce(answer([rowOf(1)], 50))
    await type('an')
    for (let page = 0; page < 3; page++) await directory.actions.loadMore()
    expect([searchUsers.mock.calls.length, directory.cResults.length]).toEqual([2, 1])
  })

  it('is asked at once for the first who is found; whoever types on takes nobody', async () => {
    const { manager, type } = start({}, {}, [])
    manager.setActiveScope(Directory)
    await type('an')
    const before = searchUsers.mock.calls.length
    manager.setPhrase('ann')
    // The words of the last request are still 'an', so takeFirst searches at once instead of
    // waiting for the quiet timer.
    manager.takeFirst('open')
    expect([searchUsers.mock.calls.length, manager.cIsAnswered]).toEqual([before + 1, false])
    await vi.waitFor(() => expect([manager.cIsAnswered, manager.oFirstFound]).toEqual([true, 'open']))
    // Typing on clears the pending choice, and the request for 'ann' no longer matches the words
    // in the box.
    manager.setPhrase('anna')
    expect([manager.cIsAnswered, manager.oFirstFound]).toEqual([false, null])
  })

  it('shows the answer to the newest phrase only', async () => {
    const { manager, type, listIds } = start()
    manager.setActiveScope(Directory)
    const answers = new Map<string, (result: Answer) => void>()
    // Each answer is held back under its phrase, so the test can deliver them in any order.
    searchUsers.mockImplementation((_, __, words) => new Promise(resolve => answers.set(words, resolve)))
    await type('an')
    await type('ann')
    answers.get('ann')!(answer([rowOf(2)]))
    await vi.advanceTimersByTimeAsync(0)
    expect([listIds(), manager.oRequest.ready]).toEqual([[idOf(2)], true])
    // The older answer arrives last. Its run number is outdated by then, so query drops it.
    answers.get('an')!(answer([rowOf(1)]))
    await vi.advanceTimersByTimeAsync(0)
    expect(listIds()).toEqual([idOf(2)])

    await type('anna')
    // An empty phrase sends no request, but the reset still raises the run number, which makes the
    // answer for 'anna' too old.
    await type('')
    answers.get('anna')!(answer([rowOf(3)]))
    await vi.advanceTimersByTimeAsync(0)
    expect(listIds()).toEqual([])
  })

  it('leaves out whose id is damaged', async () => {
    const { manager, type, listIds } = start()
    manager.setActiveScope(Directory)
    // Raises the last digit by one, with 9 wrapping to 0, so the id keeps its length but its check
    // digit is wrong.
    const damaged = idOf(1).slice(0, -1) + ((Number(idOf(1).at(-1)) + 1) % 10)
    searchUsers.mockResolvedValue(answer([{ ...rowOf(1), quorl_id: damaged }, rowOf(2)]))
    await type('an')
    expect(listIds()).toEqual([idOf(2)])
  })

  it('shows nobody after a failure, says so, and can be asked again', async () => {
    const { manager, directory, type, listIds } = start()
    manager.setActiveScope(Directory)
    searchUsers.mockResolvedValueOnce(answer([rowOf(1)]))
    await type('an')
    searchUsers.mockResolvedValueOnce({ success: false, code: 500, errors: [] })
    await type('ann')
    // The row found for 'an' went with the reset before the failed request. The failure stays in
    // the scope, and no error event is published.
    expect([listIds(), directory.failure, report.mock.calls]).toEqual([
      [],
      { message: 'flash.errors.server_error' },
      [],
    ])
    searchUsers.mockResolvedValueOnce(answer([rowOf(2)]))
    await type('anna')
    expect([listIds(), directory.failure]).toEqual([[idOf(2)], null])
  })

  it('is not asked while another list is open, but as soon as it is opened', async () => {
    const { manager, type } = start({}, {}, ['Anna'])
    // Chats is a local scope, so the search only resets the directory. Its total stays null, and
    // that makes opening it start a search.
    await type('ann')
    expect([searchUsers.mock.calls.length, manager.oActiveScope]).toEqual([0, Chats])
    manager.setActiveScope(Directory)
    expect(searchUsers).toHaveBeenCalledTimes(1)
  })

  it('searches before the sign-in too: for the departments of one company even without a phrase', () => {
    const company = { id: idOf(5), updatedAt: 0, accountType: AccountType.Company }
    // No clock has to be advanced: the constructor sends the first search synchronously.
    start({ type: SearchModeType.AssignDepartment, session: undefined, company })
    const [, , words, place, filters, restData] = searchUsers.mock.calls[0]
    expect([words, place, restData.type]).toEqual(['', SearchModeType.AssignDepartment, 'Public'])
    expect(filters).toMatchObject({ account_type: 'department', company_quorl_id: company.id })
  })
})

describe('the list that holds results opens by itself', () => {
  const books = { first: ['Berg'], second: ['Conrad'] }
  // 'adl' is found in the chats, which are open already; 'con' only in the second book; 'somebody'
  // in neither, which leaves the directory. An undefined book means that 'first' stays open.
  it.each([
    ['adl', Chats, undefined],
    ['con', Contacts, 'second'],
    ['somebody', Directory, undefined],
  ])('for %j', async (phrase, scope, book = 'first') => {
    const { manager, contactBooks, type } = start({}, books, ['Adler'])
    await type(phrase)
    expect([manager.oActiveScope, contactBooks.oActiveContactBookId]).toEqual([scope, book])
  })

  it('and gives way to the one before once the phrase is cleared, unless somebody has chosen a list', async () => {
    const { manager, type } = start({}, books, ['Adler'])
    await type('somebody')
    // The second jump leads from the directory to the contacts, yet the place to return to remains
    // the chats, where the first jump began.
    await type('con')
    manager.setPhrase('')
    expect(manager.oActiveScope).toBe(Chats)
    await type('somebody')
    manager.setActiveScope(Contacts)
    manager.setPhrase('')
    expect(manager.oActiveScope).toBe(Contacts)
  })

  it('the contact book that was open is so again, too, unless somebody has chosen another one', async () => {
    const { manager, contactBooks, type } = start({}, books)
    manager.setActiveScope(Contacts)
    await type('con')
    expect(contactBooks.oActiveContactBookId).toBe('second')
    manager.setPhrase('')
    expect([manager.oActiveScope, contactBooks.oActiveContactBookId]).toEqual([Contacts, 'first'])
    await type('con')
    // The scope doesn't change, but setting it again forgets the remembered place, so the second
    // book stays open.
    manager.setActiveScope(Contacts) // with a press on the book
    manager.setPhrase('')
    expect(contactBooks.oActiveContactBookId).toBe('second')
  })

  it('a phrase of nobody opens nothing once it is deleted', async () => {
    const { manager, type } = start({}, books, ['Adler'])
    manager.setActiveScope(Contacts)
    await type('conr')
    // Clearing the phrase goes back at once, and the search after the quiet time has no criteria,
    // so it can't open another scope.
    await type('')
    expect([manager.oActiveScope, manager.cActiveScope.cNoCriteria]).toEqual([Contacts, true])
  })
})

describe('filters', () => {
  it('search at once; a country takes its region along, a language no other one', () => {
    const { manager } = start({}, {}, ['Adler'])
    manager.openFiltersModal()
    manager.closeFiltersModal({ country: 'AT', region: '9', city: '', spokenLanguages: ['DE', 'EN'] })
    expect(manager.oShowFiltersModal).toBe(false)
    const names = ['country', 'region', 'city', 'spokenLanguages']
    const all = { country: 'AT', region: '9', spokenLanguages: ['DE', 'EN'] }
    // Read without advancing the clock, because a change of filters makes a new request
    // immediately. The empty city is left out.
    expect(manager.getCleanUserFilters(names)).toEqual(all)
    expect(adaptRemoteFilters(all)).toEqual({ country: 'AT', region: '9', spoken_languages: 'DE,EN' })
    manager.removeValueFromFilter('spokenLanguages', 'DE')
    // The region goes with its country, so only the remaining language is left.
    manager.removeFilter('country')
    expect(manager.getCleanUserFilters(names)).toEqual({ spokenLanguages: ['EN'] })
  })
})

it('a company lists its people without a phrase, and counts who asks to join', async () => {
  const company = { id: idOf(5), updatedAt: 0, accountType: AccountType.Company }
  const people = { ...answer([{ ...rowOf(1), status: 'unverified' }]) }
  searchUsersByCompany.mockResolvedValue({ ...people, data: { ...people.data, participation_requests: 3 } })
  const { manager } = start({ type: SearchModeType.CompanyAdmin, company })
  // Settles the search that the constructor has started; nobody types in this test.
  await vi.advanceTimersByTimeAsync(0)
  const { cResults, cWarningBadge, cResultsBadge } = manager.cActiveScope
  // The badge for results is null although a row is listed, since there are no criteria. The 3
  // requests are shown regardless.
  expect([cResults[0].statuses, cWarningBadge, cResultsBadge]).toEqual([{ companyCandidate: true }, '3', null])
  expect(searchUsersByCompany.mock.calls[0][3]).toMatchObject({ account_type: 'business', id: company.id })
})
