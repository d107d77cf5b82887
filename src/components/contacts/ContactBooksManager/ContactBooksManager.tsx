/*
 * Shows the contact books as a row of tabs, followed by a button for the directory and a menu. The
 * books come from the contact books store and the scope from the search; together they decide
 * which tab is active and what the menu offers. While a book is being created or renamed, an
 * editor takes the place of the whole row. Pressing a tab sets the active book and the scope, and
 * dragging a tab changes the order of the books.
 */
import { DragOverlay } from '@dnd-kit/core'
import { horizontalListSortingStrategy } from '@dnd-kit/sortable'
import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { TextKey } from 'src/core/language/i18n'
import type { ContactBookStore } from 'src/stores/contact-books/contact-book-store'
import { CONTACT_BOOK_ICONS_COUNT } from 'src/stores/contact-books/contact-books-manager'
import { SearchContacts } from 'src/stores/search/local-scopes'
import { SearchScope } from 'src/stores/search/search-mode'
import { attempt } from '../../attempt'
import { useSearch, useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import type { IconName } from '../../UI/Icon/Icon'
import { IconButton } from '../../UI/IconButton/IconButton'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { Portal, PortalTarget } from '../../UI/Portal/Portal'
import { ScrollingRow } from '../../UI/ScrollingRow/ScrollingRow'
import { stepFocus } from '../../UI/step-focus'
import { useTranslation } from '../../UI/use-translation'
import { DragContext } from '../DragContext/DragContext'
import { SortableItem } from '../SortableItem/SortableItem'
import { getBookName } from './book-name'
import { ContactBook } from './ContactBook/ContactBook'
import styles from './ContactBooksManager.module.css'
import { EntriesEditor } from './EntriesEditor/EntriesEditor'

/** The row of contact books above the search results. */
export const ContactBooksManager = observer(function ContactBooksManager() {
  const t = useTranslation()
  const books = useSession().contactBooksManagerStore
  // Has three kinds of value: nothing shows the row, `true` opens the editor for a new book, and
  // an id opens it for that book.
  const { oEditContactBookId, oContactBooks } = books
  const edited = typeof oEditContactBookId === 'string' ? oContactBooks.get(oEditContactBookId)?.oData : undefined
  // The key gives the editor a fresh state when another book is edited. Confirming needs both a
  // name and an icon, otherwise nothing is saved; confirmEdit takes them in the opposite order,
  // the icon first.
  return oEditContactBookId ? (
    <EntriesEditor
      key={String(oEditContactBookId)}
      className={styles.editor}
      editorName="contactBookEditor"
      label={t(edited ? 'buttons.rename_contact_book' : 'buttons.create_contact_book')}
      count={CONTACT_BOOK_ICONS_COUNT}
      initialName={edited && getBookName(edited.name, t)}
      initialIcon={edited?.icon || 1}
      onCancel={books.cancelEdit}
      onConfirm={(name, icon) => name && icon && attempt(() => books.confirmEdit(icon, name))()}
    />
  ) : (
    <div className={styles.bar}>
      <ScrollingRow className={styles.scroller}>
        <Books />
      </ScrollingRow>
      <DirectoryButton />
      <Actions />
    </div>
  )
})

/** The books, the directory and what is done with them, for a row that holds more than these. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ContactBooks() {
  return (
    <>
      <Books />
      <DirectoryButton />
      <Actions />
    </>
  )
}

/**
 * The tabs know two kinds of dragging: books are sorted through dnd-kit, while contacts are
 * dropped on them through the browser's own drag events. The overlay shows a second copy of the
 * dragged tab.
 */
const Books = observer(function Books() {
  const t = useTranslation()
  const { cSortedContactBooks, cActiveContactBook, setActiveContactBookId, updatePosition, addMember } =
    useSession().contactBooksManagerStore
  const search = useSearch()
  const [draggedId, setDraggedId] = useState<string | null>(null)
  const scope = search.scopes.get(SearchScope.Contacts)
  // Null unless the contacts scope has search criteria, so the tabs show counts only during a
  // search. A book with no results gets no count either.
  const results = scope instanceof SearchContacts && !scope.cNoCriteria ? scope.cAllResults : null
  // In the order shown; the positions passed on after sorting are indexes into this list.
  const ids = cSortedContactBooks.map(book => book.oData.id)

  // Draws a tab both for the row and for the overlay. A tab is active only in the contacts scope,
  // so in the directory the open book can be pressed to come back. The tab stop doesn't depend on
  // the scope: it is the active book or, without one, the first, so the Tab key still finds the
  // row.
  const renderBook = ({ oData: { id, name, icon } }: ContactBookStore) => (
    <ContactBook
      id={id}
      name={getBookName(name, t)}
      icon={icon}
      active={search.oActiveScope === SearchScope.Contacts && id === cActiveContactBook?.oData.id}
      isTabStop={id === (cActiveContactBook?.oData.id ?? ids[0])}
      counter={results?.get(id)?.size}
      onClick={() => {
        // Both steps are needed: the first chooses the book, the second leaves the directory if it
        // is shown.
        setActiveContactBookId(id)
        search.setActiveScope(SearchScope.Contacts)
      }}
      onContactDrop={contactId => attempt(() => addMember(id, contactId))()}
    />
  )
  // Undefined when nothing is dragged, which leaves the overlay empty.
  const dragged = cSortedContactBooks.find(book => book.oData.id === draggedId)
  return (
    <DragContext
      items={ids}
      strategy={horizontalListSortingStrategy}
      onDragStart={({ active }) => setDraggedId(String(active.id))}
      onDragCancel={() => setDraggedId(null)}
      onDragEnd={({ active, over }) => {
        // Cleared first, so that the overlay goes whatever the drop leads to.
        setDraggedId(null)
        // There is no `over` when the tab is let go outside the others, and dropping it on itself
        // moves nothing. With books a, b, c, dropping a on c calls updatePosition(0, 2).
        if (over && over.id !== active.id)
          attempt(() => updatePosition(ids.indexOf(String(active.id)), ids.indexOf(String(over.id))))()
      }}
    >
      <div className={styles.books} onKeyDown={event => stepFocus(event, '[data-book]')}>
        {cSortedContactBooks.map(book => (
          <SortableItem key={book.oData.id} id={book.oData.id} className={styles.book}>
            {renderBook(book)}
          </SortableItem>
        ))}
      </div>
      <Portal target={PortalTarget.Actions}>
        <DragOverlay dropAnimation={null} className={styles.overlay}>
          {dragged && renderBook(dragged)}
        </DragOverlay>
      </Portal>
    </DragContext>
  )
})

/**
 * Changes only the scope. The active book stays remembered, and a press on its tab leads back to
 * it.
 */
const DirectoryButton = observer(function DirectoryButton() {
  const t = useTranslation()
  const search = useSearch()
  const isActive = search.oActiveScope === SearchScope.Directory
  return (
    <IconButton
      icon="globe"
      tooltipText={t('headers.quorl_directory')}
      active={isActive}
      current={isActive || undefined}
      className={styles.directory}
      onClick={() => search.setActiveScope(SearchScope.Directory)}
    />
  )
})

/**
 * `text` is also the React key of the entry, so no two actions may share one.
 */
type Action = { icon: IconName; text: TextKey; run: () => void }

/**
 * Collects the entries in the order in which the menu shows them. Three books in the contacts
 * scope, with room for more, give create, rename, delete and synchronise; in the directory only
 * create and synchronise remain.
 */
const Actions = observer(function Actions() {
  const t = useTranslation()
  const { contactBooksManagerStore: books, devicesStore } = useSession()
  // Null in the directory, where no book is shown as open; that removes the entries that act on
  // the active book.
  const activeId = useSearch().oActiveScope === SearchScope.Directory ? null : books.cActiveContactBook?.oData.id
  const actions: Action[] = []
  if (books.cCanCreateContactBook) {
    const run = () => books.setEditContactBookId(true)
    actions.push({ icon: 'contactBookPlus', text: 'buttons.create_contact_book', run })
  }
  if (activeId) {
    const run = () => books.setEditContactBookId(activeId)
    actions.push({ icon: 'edit', text: 'buttons.rename_contact_book', run })
  }
  // The only book left can't be deleted from here.
  if (activeId && books.oContactBooks.size > 1) {
    const run = () => books.setDeleteContactBookId(activeId)
    actions.push({ icon: 'trashcan', text: 'buttons.delete_contact_book', run })
  }
  // Offered only where the session has a store of devices. openSync is passed on its own, so it
  // must work without being called on `books`.
  if (devicesStore) actions.push({ icon: 'syncDevice', text: 'buttons.sync_contact_books', run: books.openSync })
  return (
    <PopupActions openerTooltipText={t('buttons.more_options')}>
      {() =>
        actions.map(({ icon, text, run }) => (
          <ActionButton key={text} icon={icon} onClick={run}>
            {t(text)}
          </ActionButton>
        ))
      }
    </PopupActions>
  )
})
