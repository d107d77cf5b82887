import { useTranslation } from 'src/components/UI/use-translation'
import { VIEWER_SHORTCUTS } from './shortcuts'
import styles from './ShortcutList.module.css'

/** What each key does; a picture has no series to go through. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function ShortcutList({ isPicture }: { isPicture: boolean }) {
  const t = useTranslation()
  return (
    <ul className={styles.keys}>
      {VIEWER_SHORTCUTS.filter(({ dicomOnly }) => !isPicture || !dicomOnly).map(({ label, key, keyLabel }) => (
        <li key={key}>
          {t(label)}
          <kbd>{keyLabel ? t(keyLabel) : key}</kbd>
        </li>
      ))}
    </ul>
  )
}
