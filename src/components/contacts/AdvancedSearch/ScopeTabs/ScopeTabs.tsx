/*
 * Lists the scopes of a search as a row of ScopeTab buttons and makes the clicked one active. It
 * reads both badges from each scope's store and leaves it to the tab to show one, both or neither.
 */
import { observer } from 'mobx-react-lite'
import { useContext } from 'react'
import type { TextKey } from 'src/core/i18n'
import { SearchScope } from 'src/stores/search/search-mode'
import { SessionContext, useSearch } from '../../../contexts'
import type { IconName } from '../../../UI/Icon/Icon'
import tabs from '../../../UI/Tabs/Tabs.module.css'
import { useTranslation } from '../../../UI/use-translation'
import { ScopeTab } from './ScopeTab/ScopeTab'

/**
 * A scope may go without a label, as the company does; its tab is then just an icon. The label is
 * translated at render, so it follows the language in use.
 */
const SCOPE_TABS: Readonly<Record<SearchScope, { label?: TextKey; icon: IconName }>> = {
  [SearchScope.Chats]: { label: 'headers.content.connections', icon: 'clouds' },
  [SearchScope.Folders]: { label: 'headers.content.stories', icon: 'stories' },
  [SearchScope.Contacts]: { label: 'headers.content.contact_book', icon: 'contacts' },
  [SearchScope.Directory]: { label: 'headers.quorl_directory', icon: 'globe' },
  [SearchScope.Company]: { icon: 'organization' },
}

export const ScopeTabs = observer(function ScopeTabs() {
  const t = useTranslation()
  const { scopes, oActiveScope, setActiveScope } = useSearch()
  const session = useContext(SessionContext)
  // Scopes are counted before the directory is taken out: contacts and directory alone pass this
  // check and leave a single tab.
  if (scopes.size < 2) return null

  // Who has contact books finds the directory beside them.
  const hasBooks = Boolean(session && !session.isGuest)
  const shown = [...scopes].filter(([scope]) => !hasBooks || scope !== SearchScope.Directory)
  // With books, an open directory marks the tab of the contacts, since its own tab was filtered
  // out above. Guests and visitors without a session see the directory's own tab marked.
  const active = hasBooks && oActiveScope === SearchScope.Directory ? SearchScope.Contacts : oActiveScope
  return (
    <div role="tablist" className={tabs.tabs}>
      {shown.map(([scope, { cResultsBadge, cWarningBadge }]) => (
        <ScopeTab
          key={scope}
          iconName={SCOPE_TABS[scope].icon}
          label={SCOPE_TABS[scope].label && t(SCOPE_TABS[scope].label)}
          active={scope === active}
          indicator={cResultsBadge}
          comIndicator={cWarningBadge}
          onClick={() => setActiveScope(scope)}
        />
      ))}
    </div>
  )
})
