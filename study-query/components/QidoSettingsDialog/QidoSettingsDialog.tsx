import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import { t } from '../../texts'
import { Dialog } from '../kit/Dialog'
import dialog from '../kit/Dialog.module.css'
import { QidoButton } from '../kit/QidoButton'
import { AppearanceTab } from './AppearanceTab'
import { PacsServersTab } from './PacsServersTab'
import styles from './QidoSettingsDialog.module.css'

enum SettingsTab {
  PACS = 'PACS',
  Appearance = 'Appearance',
}
const TABS = { [SettingsTab.PACS]: PacsServersTab, [SettingsTab.Appearance]: AppearanceTab }

/** The gear, and what it opens. Every change in there holds at once. */
export const QidoSettingsDialog = observer(function QidoSettingsDialog() {
  const [isOpen, setOpen] = useState(false)
  const [tab, setTab] = useState(SettingsTab.PACS)
  const close = () => setOpen(false)
  const Tab = TABS[tab]
  const titles = { [SettingsTab.PACS]: 'PACS', [SettingsTab.Appearance]: t('content.labels.appearance') }
  return (
    <>
      <QidoButton
        fillMode="flat"
        startIcon="gear"
        iconSize={24}
        aria-label={t('content.labels.settings')}
        onClick={() => setOpen(true)}
      />
      {isOpen && (
        <Dialog
          title={t('content.labels.settings')}
          size="large"
          onClose={close}
          footer={<QidoButton onClick={close}>{t('buttons.ok')}</QidoButton>}
        >
          {/* Ariakit's would add 12 KB to the page, for two. */}
          <div role="tablist" className={styles.tabs}>
            {Object.values(SettingsTab).map(name => (
              <button
                key={name}
                type="button"
                role="tab"
                id={`tab-${name}`}
                aria-selected={name === tab}
                aria-controls="tab-panel"
                onClick={() => setTab(name)}
              >
                {titles[name]}
              </button>
            ))}
          </div>
          <div role="tabpanel" id="tab-panel" aria-labelledby={`tab-${tab}`} className={dialog.body}>
            <Tab />
          </div>
        </Dialog>
      )}
    </>
  )
})
