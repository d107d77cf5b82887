import { useTranslation } from 'src/components/UI/use-translation'
import styles from './Wysiwyg.module.css'

/** How a message will look. It can be scrolled; its links lead nowhere. */
// oxlint-disable-next-line mobx/missing-observer -- reads no store
export function Preview({ page }: { page: string }) {
  const t = useTranslation()
  return (
    <iframe
      title={t('buttons.preview')}
      srcDoc={page}
      sandbox="allow-same-origin"
      tabIndex={-1}
      className={styles.preview}
    />
  )
}
