/*
 * Renders the parts of the contact search around a real SearchManager and checks what they show
 * and what they change in it. show builds the manager for one kind of search, puts it and a small
 * session into the contexts and renders the given part. The tests then use the page or call the
 * manager, inside act so that the page follows, and read the page or the manager's filters. search
 * holds the manager of the running test and is destroyed afterwards, so show has to come before
 * any use of it. Translated texts are looked up by their keys.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { AccountType } from 'src/core/accounts/account-types'
import type { ShortContact } from 'src/storage/records'
import type { RootStore } from 'src/stores/root-store'
import { PostFilter } from 'src/stores/search/post-filters'
import { SearchManager } from 'src/stores/search/search-manager'
import { SearchModeType, SearchScope } from 'src/stores/search/search-mode'
import type { SessionStore } from 'src/stores/session/session-store'
import { SearchContext, SessionContext } from '../../contexts'
import { AdvancedSearch } from './AdvancedSearch'
import { FiltersModal } from './FiltersModal/FiltersModal'
import { PostFilters } from './PostFilters/PostFilters'
import { Results } from './Results/Results'
import { ScopeTabs } from './ScopeTabs'
import { SearchFilters } from './SearchFilters/SearchFilters'

const { DashboardUser, DashboardGuest, CompanyAdmin } = SearchModeType
const toggleFavoriteContactsFilter = vi.fn()
let search: SearchManager

afterEach(() => {
  cleanup()
  search.destroy()
  vi.clearAllMocks()
})

function show(type: SearchModeType, content: ReactNode, favorites: string[] = [], chats?: Map<string, object>) {
  const settingsStore = { oGeneralSettings: { globalAutoSearchStartsAfter: 500 } }
  const company = { id: 'lindenhof', name: 'Lindenhof', updatedAt: 0, accountType: AccountType.Company }
  const contactBooksManagerStore = { oChats: chats, cSortedContactBooks: [] }
  // The manager gets a session only when chats are given. The session in the context is another
  // object, with the favourites and the guest flag.
  const owner = chats && ({ contactBooksManagerStore, userSettingsStore: {} } as unknown as SessionStore)
  search = new SearchManager({ type, company, session: owner }, { settingsStore } as unknown as RootStore)
  const session = {
    isGuest: type === DashboardGuest,
    userSettingsStore: { oFavoriteContactsFilters: favorites, toggleFavoriteContactsFilter },
  } as unknown as SessionStore
  render(
    <SessionContext value={session}>
      <SearchContext value={search}>{content}</SearchContext>
    </SessionContext>,
  )
}

it.each([
  [DashboardUser, ['connections', 'stories', 'contact_book*']],
  [DashboardGuest, ['connections', 'quorl_directory*']],
  [CompanyAdmin, ['company']],
])('%s: the tabs while the directory is open', (type, expected) => {
  show(type, <ScopeTabs />)
  if (expected.length) act(() => search.setActiveScope(SearchScope.Directory))
  const tabs = screen.queryAllByRole('tab')
  // A name is the last part of the translation key, with a star for the tab that is selected.
  const names = tabs.map(
    tab => `${tab.textContent.split('.').at(-1)}${tab.getAttribute('aria-selected') === 'true' ? '*' : ''}`,
  )
  expect(names).toEqual(expected)
})

it('a tab counts one thing: what waits there, or what a search has found', () => {
  const chat = { id: '7', updatedAt: 0, accountType: AccountType.Private, city: 'Kiel', statuses: { unreadCount: 5 } }
  show(DashboardUser, <ScopeTabs />, [], new Map([['7', chat]]))
  const readCount = () => screen.getAllByRole('tab')[0].textContent.replace(/\D/g, '')
  expect(readCount()).toBe('5')
  // With a filter set, the count is of chats found, here the one in Kiel, and no longer of the
  // five unread messages.
  act(() => search.closeFiltersModal({ city: 'Kiel' }))
  expect(readCount()).toBe('1')
})

it('Enter opens the first who is found for what stands in the field, arrow down leads there', async () => {
  // The test's page lays nothing out and would give a height of 0; the list gets one to fill with
  // rows.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(640)
  const names = ['Adler', 'Berg', 'Bergmann']
  const chats = names.map((name, i) => ({ id: `${i}`, updatedAt: 9 - i, accountType: AccountType.Private, name }))
  const open = vi.fn<(contact: ShortContact) => void>()
  show(DashboardUser, null, [], new Map(chats.map(chat => [chat.id, { ...chat, statuses: { updatedAt: 1 } }])))
  render(
    <SearchContext value={search}>
      <SearchFilters />
      <Results onItemClick={open} />
    </SearchContext>,
  )
  const field = screen.getByRole('textbox')
  field.focus()
  fireEvent.change(field, { target: { value: 'berg' } })
  fireEvent.keyDown(field, { key: 'Enter' }) // long before the search would begin by itself
  // The list must be exactly Berg: Bergmann matches as well, and Adler would come first if the
  // phrase had not been applied yet.
  await waitFor(() => expect(open.mock.calls.map(([{ name }]) => name)).toEqual(['Berg']))

  fireEvent.keyDown(field, { key: 'ArrowDown' })
  await waitFor(() => expect(document.activeElement?.closest('[data-row]')?.textContent).toContain('Berg'))
})

// No phrase or filter is set here. Chats and the directory share one title; folders and contacts
// have their own.
it.each([
  [SearchScope.Chats, 'home_enter_phrase_title'],
  [SearchScope.Folders, 'home_no_folders_title'],
  [SearchScope.Contacts, 'home_empty_book_title'],
  [SearchScope.Directory, 'home_enter_phrase_title'],
])('the empty list of %s speaks of itself', (scope, title) => {
  show(DashboardUser, <Results />)
  act(() => search.setActiveScope(scope))
  expect(screen.getByText(`content.descriptions.${title}`)).toBeTruthy()
})

it('a menu shows what is left out, and takes it back as a whole', () => {
  show(DashboardUser, <PostFilters />)
  fireEvent.click(screen.getByText('buttons.statuses'))
  const boxes = screen.getAllByRole('menuitemcheckbox')
  // One character for each box: x is ticked, o is not and - is mixed. The first box stands for the
  // whole menu.
  const look = () =>
    boxes.map(box => ({ mixed: '-', true: 'x', false: 'o' })[box.getAttribute('aria-checked')!]).join('')
  expect(look()).toBe('xxxxx')
  // Three of the four statuses are left out, which makes the first box mixed; without the fourth
  // it is empty.
  for (const box of boxes.slice(1, 4)) fireEvent.click(box)
  expect(look()).toBe('-ooox')
  fireEvent.click(boxes[4])
  expect(look()).toBe('ooooo')
  // Guests is a filter outside these five boxes; taking back the statuses must leave it active.
  act(() => search.cActiveScope.togglePostFilter(PostFilter.Guests))
  fireEvent.click(boxes[0])
  expect([look(), search.cActiveScope.oActivePostFilters]).toEqual(['xxxxx', [PostFilter.Guests]])
})

it('filters stand as tags above the results; the company that is searched stays', () => {
  show(CompanyAdmin, <AdvancedSearch />)
  act(() => search.closeFiltersModal({ country: 'AT', city: 'Wien', street: '', spokenLanguages: ['DE', 'EN'] }))
  const remove = (name: string) => fireEvent.click(screen.getByRole('button', { name: `buttons.delete: ${name}` }))
  expect(screen.queryByRole('button', { name: 'buttons.delete: Lindenhof' })).toBeNull()
  expect(screen.getByText('Lindenhof')).toBeTruthy()
  remove('Austria')
  remove('DE')
  // Removing Austria drops the country with its key, while DE is taken out of its list and leaves
  // EN.
  expect(search.oUserFilters).toEqual({ city: 'Wien', street: '', spokenLanguages: ['EN'] })
})

it('the form begins with the favourite filters, and keeps the last of them', () => {
  // No field comes of language here, so city is the only favourite shown and its star is disabled.
  show(DashboardUser, <FiltersModal />, ['city', 'language'])
  const fields = () => screen.getAllByLabelText(/^forms\./).map(field => field.id)
  const stars = () => screen.getAllByRole<HTMLButtonElement>('button', { name: 'tooltips.favorite_filter' })
  expect([fields(), stars()[0].disabled]).toEqual([['filter-city'], true])
  fireEvent.click(screen.getByText('buttons.show_all'))
  expect(fields()).toHaveLength(8)
  fireEvent.click(stars()[1])
  expect(toggleFavoriteContactsFilter).toHaveBeenCalledWith('country')
  fireEvent.change(screen.getByLabelText('forms.labels.city_label'), { target: { value: 'Kiel' } })
  fireEvent.click(screen.getByRole('button', { name: 'buttons.ok' }))
  // The fields that were left empty are not among the filters.
  expect(search.oUserFilters).toEqual({ city: 'Kiel' })
})
