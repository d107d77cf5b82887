import { observer } from 'mobx-react-lite'
import type { ViewerTextStore } from 'src/stores/viewer/viewer-text-store'
import styles from './TextView.module.css'
import type { ViewProps } from './view-props'

/** The start of a text file, with its lines and columns. */
export const TextView = observer(function TextView({ source, store }: ViewProps<ViewerTextStore>) {
  return (
    <div className={styles.paper} role="document" aria-label={source.name} tabIndex={0}>
      <pre className={styles.text} dir="auto">
        {store.oText}
      </pre>
    </div>
  )
})
