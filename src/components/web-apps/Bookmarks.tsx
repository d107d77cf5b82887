/*
 * Shows two lists, the app's own web applications and the user's bookmarks, and a button that adds
 * one. It keeps no state: a click is passed on to the session's stores, and `onClose` tells the
 * parent that a choice was made.
 */
import { observer } from 'mobx-react-lite'
import { PanelId } from 'src/core/base/panel-id'
import { SYSTEM_WEB_APPS } from 'src/stores/web-apps/system-web-apps'
import type { Bookmark } from 'src/stores/settings/user-settings'
import { useSession } from '../contexts'
import { classNames } from '../UI/class-names'
import { Icon } from '../UI/Icon/Icon'
import { useTranslation } from '../UI/use-translation'
import { BookmarkItem } from './BookmarkItem'
import styles from './Bookmarks.module.css'

/**
 * `settingsMode` changes nothing but the styling. `onClose` is called whether the user opens,
 * edits or adds a bookmark, so a parent can rely on it for all three.
 */
type Props = {
  /** As a part of a settings page. */
  settingsMode?: boolean
  /** Before anything else opens. */
  onClose: () => void
}

/** The web applications to choose from: the app's own and the user's. */
export const Bookmarks = observer(function Bookmarks({ settingsMode, onClose }: Props) {
  const t = useTranslation()
  const { navigatorsStore, userSettingsStore, panelsStore } = useSession()
  // Called while rendering, with a bookmark, and returns the click handler for that row; nothing
  // opens until the inner function runs.
  const open = (bookmark: Bookmark) => () => {
    onClose()
    // The panel has to be shown as well, since the list may be used from elsewhere, such as the
    // settings page.
    panelsStore.showPanel(PanelId.WebApps)
    navigatorsStore.createTab(bookmark)
  }
  const edit = (bookmark: Bookmark) => () => {
    navigatorsStore.setEditBookmark(bookmark)
    onClose()
  }
  const add = () => {
    navigatorsStore.createBookmark()
    onClose()
  }
  // The app's own entries come from a constant and get neither address nor edit button. The user's
  // are read from userSettingsStore at each render and get both.
  return (
    <div className={classNames(styles.bookmarks, settingsMode && styles.inline)}>
      <h3 className={styles.title}>{t('content.descriptions.navigator_apps')}</h3>
      <ul>
        {SYSTEM_WEB_APPS.map(bookmark => (
          <BookmarkItem key={bookmark.id} bookmark={bookmark} hideUrl onClick={open(bookmark)} />
        ))}
      </ul>
      <h3 className={styles.title}>{t('content.descriptions.bookmarks')}</h3>
      <ul>
        {userSettingsStore.oNavigatorBookmarks.map(bookmark => (
          <BookmarkItem key={bookmark.id} bookmark={bookmark} onEdit={edit(bookmark)} onClick={open(bookmark)} />
        ))}
      </ul>
      <button type="button" className={styles.add} onClick={add}>
        <Icon name="plus" size={20} />
        {t('content.descriptions.navigator_add_bookmark')}
      </button>
    </div>
  )
})
