/*
 * Draws an opener with the given label whose popup holds nothing but three dots. It neither reads
 * nor changes a filter, so the opener is not marked as active.
 */
import type { TextKey } from 'src/core/language/i18n'
import { ListOpener } from '../../UI/ListOpener/ListOpener'
import { PopupActions } from '../../UI/PopupActions/PopupActions'
import { useTranslation } from '../../UI/use-translation'
import styles from './ChatPanel.module.css'

/** A filter with nothing to choose from yet. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ComingFilter({ label }: { label: TextKey }) {
  // The label is a translation key and is turned into text here.
  const t = useTranslation()
  return (
    <PopupActions
      hasFields
      renderOpener={(isOpen, toggle) => (
        <ListOpener opens="dialog" isOpen={isOpen} onClick={toggle}>
          {t(label)}
        </ListOpener>
      )}
    >
      {() => <div className={styles.menu}>...</div>}
    </PopupActions>
  )
}
