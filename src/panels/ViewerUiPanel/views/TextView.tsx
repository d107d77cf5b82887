/*
 * Puts the text of the store into a `pre` on a sheet of Paper, which keeps its line breaks and
 * columns, lets the browser choose the direction from the text, and adds a note below when the
 * text was cut.
 */
import { observer } from 'mobx-react-lite'
import { useTranslation } from 'src/components/UI/use-translation'
import type { ViewerTextStore } from 'src/stores/viewer/sources/viewer-text-store'
import { Paper } from './Paper'
import styles from './TextView.module.css'
import type { ViewProps } from './view-props'

/** The start of a text file, with its lines and columns. */
export const TextView = observer(function TextView(props: ViewProps<ViewerTextStore>) {
  const t = useTranslation()
  const { oText, oIsCut } = props.store
  return (
    <Paper {...props}>
      <pre className={styles.text} dir="auto">
        {oText}
      </pre>
      {oIsCut && <p className={styles.end}>{t('content.labels.text_start_only')}</p>}
    </Paper>
  )
})
