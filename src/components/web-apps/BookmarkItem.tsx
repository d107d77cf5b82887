/*
 * Draws one bookmark as a list row whose main button opens it. The row shows the name, or the
 * address when the name is empty, and leaves what happens on a click to its parent.
 */
import { observer } from 'mobx-react-lite'
import type { Bookmark } from 'src/stores/settings/user-settings'
import { classNames } from '../UI/class-names'
import { IconButton } from '../UI/IconButton/IconButton'
import text from '../UI/theme/text.module.css'
import { useTranslation } from '../UI/use-translation'
import styles from './Bookmarks.module.css'

/**
 * Without `onEdit` there is no edit button; Bookmarks leaves it out for the app's own entries,
 * which thus can't be changed from the list.
 */
type Props = { bookmark: Bookmark; hideUrl?: boolean; onEdit?: () => void; onClick: () => void }

export const BookmarkItem = observer(function BookmarkItem({ bookmark, hideUrl, onEdit, onClick }: Props) {
  const t = useTranslation()
  return (
    <li className={styles.item}>
      <button type="button" className={styles.open} onClick={onClick}>
        <span className={text.cut}>{bookmark.name || bookmark.url}</span>
        {!hideUrl && <span className={classNames(text.cut, styles.url)}>{bookmark.url}</span>}
      </button>
      {onEdit && <IconButton icon="dots" tooltipText={t('buttons.bookmark_edit')} onClick={onEdit} />}
    </li>
  )
})
