/*
 * Shows whether an update waits: a single line of text while `oUpdate` is falsy, otherwise a
 * notice with a button that runs `acceptUpdate`. As an observer it switches over when the store
 * changes.
 */
import { observer } from 'mobx-react-lite'
import { useRoot } from '../../contexts'
import { Button } from '../../UI/Button/Button'
import { useTranslation } from '../../UI/use-translation'
import styles from './SettingsPages.module.css'

export const UpdatesSettings = observer(function UpdatesSettings() {
  const t = useTranslation()
  const { oUpdate, acceptUpdate } = useRoot().updatesStore
  if (!oUpdate) return <p>{t('content.descriptions.no_update_available')}</p>
  return (
    <>
      <p className={styles.text}>{t('content.descriptions.update_available')}</p>
      <Button onClick={() => void acceptUpdate()}>{t('content.descriptions.accept_update')}</Button>
    </>
  )
})
