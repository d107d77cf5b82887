/*
 * Draws one search from top to bottom: the phrase field, the scope tabs, the contact books, the
 * filter row with its tags, and the results. The state lives in the search manager that useSearch
 * returns; the field, tabs, filter row and results shown here read it through the same hook, so
 * few props are handed down. What the host passes for the results goes on to them unchanged,
 * except onItemSelect, which is wrapped so that a pick also switches on multiselection. The
 * contact books stand either above the filters or inside their row, not in both places.
 */
import { observer } from 'mobx-react-lite'
import { useContext } from 'react'
import { nameCountry } from 'src/core/places/country-names'
import { getRegion } from 'src/core/places/places'
import type { ShortContact } from 'src/storage/records'
import { getContactName } from 'src/stores/contacts/contact-names'
import type { SearchManager } from 'src/stores/search/search-manager'
import { SearchModeType, SearchScope } from 'src/stores/search/search-mode'
import { hasDraggingPointer, startContactDrag } from '../ContactBooksManager/contact-drag'
import { ContactBooks, ContactBooksManager } from '../ContactBooksManager/ContactBooksManager'
import { SessionContext, useSearch } from '../../contexts'
import { classNames } from '../../UI/class-names'
import { TagsList } from '../../UI/Tag/Tag'
import styles from './AdvancedSearch.module.css'
import { PostFilters } from './PostFilters/PostFilters'
import { Results, type ResultsProps } from './Results/Results'
import { ScopeTabs } from './ScopeTabs'
import { SearchFilters } from './SearchFilters/SearchFilters'

type Props = ResultsProps & {
  /** The host shows the field for the phrase itself. */
  hideInput?: boolean
  /** Somebody has come to look for people. */
  autoFocus?: boolean
  /** Other rows stand above: the contact books and the filters share one. */
  savesHeight?: boolean
  onUnselectAll?: () => void
  className?: string
}

/** Where one result is all that is looked for. */
const SINGLE_CHOICE = [
  SearchModeType.AssignAdmin,
  SearchModeType.AssignCompany,
  SearchModeType.AssignDepartment,
  SearchModeType.CompanyAdmin,
]
/**
 * The directory counts too, because ScopeTabs gives it no tab of its own when the user has books:
 * it stays under the tab of the contacts, and the books must remain visible there.
 */
const SCOPES_WITH_BOOKS = [SearchScope.Contacts, SearchScope.Directory]

/** Each filter that narrows the results, with what takes it back. */
function listTags({ mode, cActiveScope, oUserFilters, removeFilter, removeValueFromFilter }: SearchManager) {
  const { id, company_quorl_id } = cActiveScope.staticFilters ?? {}
  // The filter by company comes from the scope and not from the user, so its tag has no onRemove.
  // A company in the mode is not enough: the scope must filter by one of the two ids as well.
  const company = (id || company_quorl_id) && mode.company ? [{ label: getContactName(mode.company) }] : []
  const country = String(oUserFilters.country ?? '')
  const getLabel = (name: string, value: string) => {
    if (name === 'country') return nameCountry(value) ?? value
    // A region is looked up within the chosen country. An empty name falls through to the native
    // one, and an unknown region shows its raw value.
    const region = name === 'region' ? getRegion(country, value) : undefined
    return region?.name || region?.native_name || value
  }
  const filters = Object.entries(oUserFilters)
  // Cleared filters stay in the object as empty strings and must give no tag. With a country, an
  // empty region and two languages, this makes one tag and the list below makes two more, one per
  // language, so that they can be removed singly.
  const texts = filters.flatMap(([name, value]) =>
    typeof value === 'string' && value ? [{ label: getLabel(name, value), onRemove: () => removeFilter(name) }] : [],
  )
  const values = filters.flatMap(([name, list]) =>
    Array.isArray(list)
      ? list.map((value: string) => ({ label: value, onRemove: () => removeValueFromFilter(name, value) }))
      : [],
  )
  return [...company, ...texts, ...values]
}

/** Everything about one search: its field, filters, tabs and results. */
export const AdvancedSearch = observer(function AdvancedSearch(props: Props) {
  const { hideInput, autoFocus, savesHeight, className, onItemSelect, onUnselectAll, ...results } = props
  const search = useSearch()
  const session = useContext(SessionContext)
  const { mode, oActiveScope, enableMultiselection } = search
  // All three conditions are needed: a session, the dashboard's search for users, and a scope that
  // goes with books. The same flag decides whether results can be dragged.
  const hasBooks =
    Boolean(session) && mode.type === SearchModeType.DashboardUser && SCOPES_WITH_BOOKS.includes(oActiveScope)
  const tags = listTags(search)
  // While a book gets its name, the field needs a row of its own.
  const sharesRow = hasBooks && savesHeight && !session?.contactBooksManagerStore.oEditContactBookId
  // The mode is switched on before the host hears of the pick. Results gets this wrapper only if
  // the host gave onItemSelect.
  const select = (contact: ShortContact) => {
    enableMultiselection()
    onItemSelect?.(contact)
  }
  return (
    <div className={classNames(styles.search, className)}>
      {!hideInput && <SearchFilters inputLike autoFocus={autoFocus} />}
      <ScopeTabs />
      {hasBooks && !sharesRow && <ContactBooksManager />}
      <PostFilters multiselection={!SINGLE_CHOICE.includes(mode.type)} onDisableMultiselection={onUnselectAll}>
        {tags.length > 0 && <TagsList tags={tags} />}
        {sharesRow && <ContactBooks />}
      </PostFilters>
      <Results
        {...results}
        onItemSelect={onItemSelect && select}
        onItemDragStart={hasBooks && hasDraggingPointer() ? startContactDrag : undefined}
      />
    </div>
  )
})
