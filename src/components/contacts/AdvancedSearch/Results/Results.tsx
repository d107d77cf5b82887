/*
 * Shows what the active scope has found, or says why there is nothing. The list, the progress bar,
 * the hint and the failure are separate parts: results already there stay visible when loading
 * more fails. Whether the user has asked for anything decides between an inviting hint and the
 * news that nobody was found. Clicks, picks and drags go back to the host through its props, while
 * paging and retries go to the stores.
 */
import { observer } from 'mobx-react-lite'
import { type DragEvent, type ReactNode, useContext } from 'react'
import type { TextKey } from 'src/core/language/i18n'
import { getLocalTimezone } from 'src/core/time/time-zones'
import type { ShortContact } from 'src/storage/records'
import { SearchScope } from 'src/stores/search/search-mode'
import { SessionContext, useSearch } from '../../../contexts'
import type { IconName } from '../../../UI/Icon/Icon'
import { LinkButton } from '../../../UI/LinkButton/LinkButton'
import { Placeholder } from '../../../UI/Placeholder/Placeholder'
import { useTranslation } from '../../../UI/use-translation'
import type { ContactItemConfig } from '../../ContactItem/contact-item'
import { UsersList } from '../../UsersList/UsersList'
import styles from './Results.module.css'

export type ResultsProps = {
  activeId?: string | null
  selectedIds?: readonly string[]
  onItemClick?: (contact: ShortContact) => void
  /**
   * Also reached through the wrapper in AdvancedSearch, which switches on multiselection before it
   * calls the host.
   */
  onItemSelect?: (contact: ShortContact) => void
  renderItemActions?: (contact: ShortContact) => ReactNode
  onItemDragStart?: (event: DragEvent<HTMLElement>, contact: ShortContact) => void
}

/**
 * Kept outside the component so that each render hands the list the same object.
 */
const ROW_CONFIG: ContactItemConfig = { showOnline: true, showIdle: true, showBlocked: true, showUnreadCounter: true }

type Hint = { icon: IconName; title: TextKey; description: TextKey }

const BEGIN: Hint = {
  icon: 'home',
  title: 'content.descriptions.home_enter_phrase_title',
  description: 'content.descriptions.home_enter_phrase_desc',
}
const NOBODY_FOUND: Hint = {
  icon: 'home',
  title: 'content.descriptions.home_no_results_title',
  description: 'content.descriptions.home_no_results_desc',
}
/** What an empty list says as long as nobody searches in it. */
const EMPTY: Partial<Record<SearchScope, Hint>> = {
  [SearchScope.Contacts]: {
    icon: 'contacts',
    title: 'content.descriptions.home_empty_book_title',
    description: 'content.descriptions.home_empty_book_desc',
  },
  [SearchScope.Folders]: {
    icon: 'stories',
    title: 'content.descriptions.home_no_folders_title',
    description: 'content.descriptions.home_no_folders_desc',
  },
}

export const Results = observer(function Results(props: ResultsProps) {
  const t = useTranslation()
  // Absent without a session. The time zone then falls back to the local one, and the other
  // settings stay undefined.
  const settings = useContext(SessionContext)?.userSettingsStore
  const search = useSearch()
  // The id of the request is the key of the list, so a new request mounts a fresh list instead of
  // reusing the old one with its state.
  const { oRequest, oActiveScope, cActiveScope, oMultiselection, searchAllScopes } = search
  // The wish for the first result is handed on only once the search is answered and no longer
  // running, so it cannot hit a row of an earlier answer. The list reports back when it has served
  // the wish, which is then cleared.
  const { oFirstFound, cIsAnswered, setFirstFound } = search
  // After a failure, trying again loads more if results are already listed, and otherwise repeats
  // the search in all scopes.
  const { cResults, cNoCriteria, cCleanFilters, oActivePostFilters, actions, progress, failure } = cActiveScope
  // Who opens the directory after another list asks it only then.
  const isSearching = !oRequest.ready || (progress === 'searching' && !cResults.length)
  // Words, filters and active post filters are simply added up: no words and one filter give 1,
  // which already counts as asking.
  const isAsked = oRequest.words.length + Object.keys(cCleanFilters).length + oActivePostFilters.length > 0
  // Somebody without chats has not searched in vain: they are about to begin.
  const isBeginning = actions ? cNoCriteria : !isAsked
  // Folders keep their own text even after a search. A scope without an entry in EMPTY gets BEGIN
  // while nothing is asked, and NOBODY_FOUND afterwards.
  const hint = isBeginning || oActiveScope === SearchScope.Folders ? (EMPTY[oActiveScope] ?? BEGIN) : NOBODY_FOUND
  // A failure takes the place of the hint. Somebody who has asked sees no hint until the search
  // ends, or they would read that nobody was found too early; an invitation need not wait.
  const showsHint = !cResults.length && !failure && (isBeginning || !isSearching)
  return (
    <div className={styles.results}>
      {isSearching && <div role="progressbar" aria-label={t('content.labels.loading')} className={styles.searching} />}
      {cResults.length > 0 && (
        <UsersList
          key={oRequest.id}
          className={styles.list}
          items={cResults}
          use24HourTime={settings?.oUse24HourTime}
          timezone={settings?.oTimezone ?? getLocalTimezone()}
          activeId={props.activeId}
          selectedIds={props.selectedIds}
          lastNameIsFirst={settings?.oLastNameIsFirst}
          sortByName={oActiveScope === SearchScope.Contacts}
          interactionMode={oMultiselection}
          onItemClick={props.onItemClick}
          onItemSelect={props.onItemSelect}
          renderItemActions={props.renderItemActions}
          onItemDragStart={props.onItemDragStart}
          onReachEnd={actions?.loadMore}
          config={ROW_CONFIG}
          first={cIsAnswered && !isSearching ? oFirstFound : null}
          onFirstTaken={() => setFirstFound(null)}
        />
      )}
      {showsHint && (
        <Placeholder
          icon={hint.icon}
          className={styles.placeholder}
          title={t(hint.title)}
          description={t(hint.description)}
        />
      )}
      {failure && (
        <div role="status" className={styles.failure}>
          <b>{t('content.descriptions.search_failed')}</b>
          <span>{t.text(failure.message, failure.options)}</span>
          <LinkButton onClick={() => void (cResults.length ? actions?.loadMore() : searchAllScopes())}>
            {t('buttons.try_again')}
          </LinkButton>
        </div>
      )}
    </div>
  )
})
