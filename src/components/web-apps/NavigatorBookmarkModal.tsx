/*
 * Puts the bookmark form into a dialog and ties it to navigatorsStore, whose `oEditBookmark`
 * decides between a new bookmark and an existing one. Cancel, Escape and the dialog's own closing
 * all end in `closeEditBookmark`.
 */
import { observer } from 'mobx-react-lite'
import { type KeyboardEvent, useId } from 'react'
import { useSession } from '../contexts'
import { Modal } from '../UI/Modal/Modal'
import { useTranslation } from '../UI/use-translation'
import styles from './Bookmarks.module.css'
import { NavigatorBookmarkForm } from './NavigatorBookmarkForm'

/** Adds a bookmark, or changes one. */
export const NavigatorBookmarkModal = observer(function NavigatorBookmarkModal() {
  const t = useTranslation()
  const id = useId()
  // These methods are passed on without their store, so they must work without `this`.
  const { oEditBookmark, closeEditBookmark, saveBookmark, deleteBookmark } = useSession().navigatorsStore
  // `true` means a new bookmark and gives undefined, as null does. The heading, the initial values
  // and the delete button all depend on this one value.
  const edited = oEditBookmark === true ? undefined : (oEditBookmark ?? undefined)
  const handleKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'Escape') closeEditBookmark()
  }
  return (
    <Modal labelledBy={id} onClose={closeEditBookmark}>
      <div onKeyDown={handleKeyDown}>
        <h2 id={id} className={styles.heading}>
          {t(edited ? 'content.descriptions.edit_bookmark_title' : 'content.descriptions.create_bookmark_title')}
        </h2>
        <NavigatorBookmarkForm
          initialName={edited?.name}
          initialUrl={edited?.url}
          onCancel={closeEditBookmark}
          onSubmit={saveBookmark}
          onDelete={edited && deleteBookmark}
        />
      </div>
    </Modal>
  )
})
