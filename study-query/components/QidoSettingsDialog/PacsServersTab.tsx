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

/** What the server dialog is open for. */
type Edit = { server: PacsServer | null; credentials?: Credentials }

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
  const [edit, setEdit] = useState<Edit | null>(null)
  const [deleted, setDeleted] = useState<PacsServer | null>(null)
  const [asked, setAsked] = useState<PacsServer | null>(null)

  const startEdit = async (server: PacsServer) => {
    setAsked(server)
    const credentials = (await pacsStore.getDecryptedCredentials(server)) ?? undefined
    setAsked(null)
    setEdit({ server, credentials })
  }

  return (
    <>
      <QidoButton fillMode="flat" startIcon="plus" className={styles.add} onClick={() => setEdit({ server: null })}>
        {t('buttons.add_pacs_server')}
      </QidoButton>
      <ul className={styles.servers}>
        {settingsStore.oPacsServers.map(server => (
          <li key={server.id}>
            <b>{server.title}</b>
            <span title={server.url}>{server.url}</span>
            <div>
              <QidoButton fillMode="flat" disabled={asked !== null} onClick={() => void startEdit(server)}>
                {t('buttons.edit')}
              </QidoButton>
              <QidoButton fillMode="flat" onClick={() => setDeleted(server)}>
                {t('buttons.delete')}
              </QidoButton>
            </div>
          </li>
        ))}
      </ul>
      {edit && <ServerDialog {...edit} onClose={() => setEdit(null)} />}
      {deleted && <DeleteDialog server={deleted} onClose={() => setDeleted(null)} />}
    </>
  )
})
