/*
 * Shows the brand of the page beside the choice of the archive and the settings dialog. What is
 * chosen goes into the settings store, whereas the selected archive is read back from the PACS
 * store.
 */
import { observer } from 'mobx-react-lite'
import { t } from '../texts'
import { LabeledDropDownField } from './kit/fields'
import styles from './QidoHeader.module.css'
import { QidoSettingsDialog } from './QidoSettingsDialog/QidoSettingsDialog'
import { useQidoRoot } from './qido-root-context'

const DEFAULT_TITLE = 'Tabrix'

/** Lines of a timetable, one of them marked, and a lens. */
const DefaultLogo = observer(function DefaultLogo() {
  return (
    <svg className={styles.logo} viewBox="0 0 44 44" role="img" aria-label="Logo">
      <path d="M9 13.5h26M9 30.5h17" />
      <path className={styles.marked} d="M9 22h26" />
      <path d="M9 9v26" />
      <circle cx="31.5" cy="30.5" r="4.5" />
      <path d="M34.8 33.8l3.7 3.7" />
    </svg>
  )
})

/** Until somebody has changed them, the page has a logo and a title of its own. */
const Brand = observer(function Brand() {
  const { oLogo, oLogoConfiguredOnce, oTitle, oTitleConfiguredOnce } = useQidoRoot().settingsStore
  // An empty logo means two things: never configured shows the default one, configured and then
  // removed shows none. The title follows the same rule.
  const hasLogo = oLogo || !oLogoConfiguredOnce
  const hasTitle = oTitle.trim() || !oTitleConfiguredOnce
  // With both removed, the box is left out too.
  if (!hasLogo && !hasTitle) return null
  return (
    <div className={styles.brand}>
      {hasLogo && (oLogo ? <img src={oLogo} alt="Logo" /> : <DefaultLogo />)}
      {hasTitle && <h1 title={oTitle}>{oTitle || DEFAULT_TITLE}</h1>}
    </div>
  )
})

export const QidoHeader = observer(function QidoHeader() {
  const { settingsStore, pacsStore } = useQidoRoot()
  // The field works with strings, so no selection is '' on the way in, and '' becomes null on the
  // way out.
  const { oPacsServers, setActivePacsId } = settingsStore
  return (
    <header className={styles.header}>
      <Brand />
      <div className={styles.columns}>
        <LabeledDropDownField
          id="server"
          label={t('controls.archive')}
          hasHiddenLabel
          options={oPacsServers.map(({ id, title }) => ({ id, text: title }))}
          value={pacsStore.cSelectedPacs?.id ?? ''}
          onChange={id => setActivePacsId(id || null)}
        />
        <QidoSettingsDialog />
      </div>
    </header>
  )
})
