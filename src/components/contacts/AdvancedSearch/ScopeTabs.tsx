/*
 * Turns the scopes of the search into tabs with one badge apiece and passes a chosen tab back as
 * the active scope. For members with contact books, the directory is folded into the tab of the
 * contacts.
 */
import { compareStructural, computed } from 'mobx'
import { observer } from 'mobx-react-lite'
import { useContext } from 'react'
import { SearchScope } from 'src/stores/search/search-mode'
import type { SearchScopeStore } from 'src/stores/search/search-scope-store'
import { SessionContext, useSearch } from '../../contexts'
import { capBadgeCount } from '../../UI/Indicator/format-badge-count'
import { type Tab, Tabs } from '../../UI/Tabs/Tabs'

/**
 * Typed over every scope, so a new scope without an entry does not compile.
 */
const SCOPE_TABS: Readonly<Record<SearchScope, Pick<Tab<SearchScope>, 'text' | 'icon'>>> = {
  [SearchScope.Chats]: { text: 'headers.content.connections', icon: 'clouds' },
  [SearchScope.Folders]: { text: 'headers.content.stories', icon: 'stories' },
  [SearchScope.Contacts]: { text: 'headers.content.contact_book', icon: 'contacts' },
  [SearchScope.Directory]: { text: 'headers.quorl_directory', icon: 'globe' },
  [SearchScope.Company]: { text: 'buttons.company', icon: 'organization' },
}

/** One number tells one thing: what a search has found, else what waits for the user. */
const countFor = (scope: SearchScopeStore) => {
  // Results of 12 with 3 waiting give 12 as a plain count; without a results badge, the 3 shows as
  // a communication.
  const count = () => {
    const { cResultsBadge, cWarningBadge } = scope
    return { count: capBadgeCount(Number(cResultsBadge ?? cWarningBadge)), communication: !cResultsBadge }
  }
  // The count is a new object each time, so it is compared by content; by identity, any change of
  // a badge would render the tabs again even if the pair stayed equal. It has to be read while an
  // observer renders.
  return computed(count, { equals: compareStructural }).get()
}

export const ScopeTabs = observer(function ScopeTabs() {
  const { scopes, oActiveScope, setActiveScope } = useSearch()
  const session = useContext(SessionContext)
  // Alone, the tab of a company still counts who asks to join.
  if (scopes.size < 2 && !scopes.has(SearchScope.Company)) return null

  // Who has contact books finds the directory beside them.
  const hasBooks = Boolean(session && !session.isGuest)
  const shown = [...scopes].filter(([scope]) => !hasBooks || scope !== SearchScope.Directory)
  // While the directory is open, the tab of the contacts is marked in its place, as the directory
  // has none to mark. A click on the marked tab does nothing.
  const active = hasBooks && oActiveScope === SearchScope.Directory ? SearchScope.Contacts : oActiveScope
  return (
    <Tabs
      tabs={shown.map(([id, scope]) => ({ id, ...SCOPE_TABS[id], ...countFor(scope) }))}
      active={active}
      onClick={id => id !== active && setActiveScope(id)}
    />
  )
})
