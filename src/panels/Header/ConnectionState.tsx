import { observer } from 'mobx-react-lite'
import { useRoot } from 'src/components/contexts'
import { useTranslation } from 'src/components/UI/use-translation'
import styles from './Header.module.css'

/** Says so while the server can't be reached, with or without a session. Nothing is said while all is well. */
export const ConnectionState = observer(function ConnectionState() {
  const t = useTranslation()
  const { oIsConnected } = useRoot().socketApi
  return (
    <span role="status" className={styles.connection}>
      {!oIsConnected && <span className={styles.offline}>{t('content.descriptions.offline')}</span>}
    </span>
  )
})
