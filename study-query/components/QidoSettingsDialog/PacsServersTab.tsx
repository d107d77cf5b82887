import { observer } from 'mobx-react-lite'
import { useState } from 'react'
import type { Credentials } from 'src/core/study-search/messages'
import type { PacsServer } from '../../stores/pacs-store'
import { t } from '../../texts'
import { Dialog } from '../kit/Dialog'
import dialog from '../kit/Dialog.module.css'
import { QidoButton } from '../kit/QidoButton'
import { useQidoRoot } from '../qido-root-context'
import styles from './PacsServersTab.module.css'
import { ServerDialog } from './ServerDialog'

/** The one dialog that is open, or is to open once its archive's login can be read: whoever presses on wants another one. */
type Opened =
  | { edited: PacsServer | null; credentials?: Credentials } // null: a new one
  | { deleted: PacsServer }
  | { awaited: PacsServer }

const DeleteDialog = observer(function DeleteDialog({ server, onClose }: { server: PacsServer; onClose: () => void }) {
  const { pacsStore } = useQidoRoot()
  const remove = () => {
    pacsStore.removePacsServer(server.id)
    onClose()
  }
  return (
    <Dialog
      title={t('dialogs.delete_confirmation.title')}
      onClose={onClose}
      footer={
        <>
          <QidoButton fillMode="outline" onClick={onClose}>
            {t('buttons.cancel')}
          </QidoButton>
          <QidoButton themeColor="error" onClick={remove}>
            {t('buttons.delete')}
          </QidoButton>
        </>
      }
    >
      <p className={dialog.body}>{t('dialogs.delete_confirmation.message', { title: server.title })}</p>
    </Dialog>
  )
})

export const PacsServersTab = observer(function PacsServersTab() {
  const { settingsStore, pacsStore } = useQidoRoot()
  const [opened, setOpened] = useState<Opened | null>(null)
  const close = () => setOpened(now => (now === opened ? null : now)) // what is saved late closes no other one

  const startEdit = async (server: PacsServer) => {
    const waiting = { awaited: server }
    setOpened(waiting)
    const credentials = (await pacsStore.getDecryptedCredentials(server)) ?? undefined
    setOpened(now => (now === waiting ? { edited: server, credentials } : now))
  }

  return (
    <>
      <QidoButton fillMode="flat" startIcon="plus" className={styles.add} onClick={() => setOpened({ edited: null })}>
        {t('buttons.add_pacs_server')}
      </QidoButton>
      <ul className={styles.servers}>
        {settingsStore.oPacsServers.map(server => (
          <li key={server.id}>
            <b>{server.title}</b>
            <span title={server.url}>{server.url}</span>
            <div>
              <QidoButton
                fillMode="flat"
                disabled={opened !== null && 'awaited' in opened}
                onClick={() => void startEdit(server)}
              >
                {t('buttons.edit')}
              </QidoButton>
              <QidoButton fillMode="flat" onClick={() => setOpened({ deleted: server })}>
                {t('buttons.delete')}
              </QidoButton>
            </div>
          </li>
        ))}
      </ul>
      {opened && 'edited' in opened && (
        <ServerDialog server={opened.edited} credentials={opened.credentials} onClose={close} />
      )}
      {opened && 'deleted' in opened && <DeleteDialog server={opened.deleted} onClose={close} />}
    </>
  )
})
