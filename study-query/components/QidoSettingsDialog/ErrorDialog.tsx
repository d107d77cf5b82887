import { observer } from 'mobx-react-lite'
import { t } from '../../texts'
import { Dialog } from '../kit/Dialog'
import dialog from '../kit/Dialog.module.css'
import { QidoButton } from '../kit/QidoButton'
import { useQidoRoot } from '../qido-root-context'

/** The host could not encipher a login. Stands in front of the dialog that it was entered in. */
export const ErrorDialog = observer(function ErrorDialog() {
  const { oError, setError } = useQidoRoot().pacsStore
  const close = () => setError(false)
  if (!oError) return null
  return (
    <Dialog
      title={t('dialogs.error.title')}
      onClose={close}
      footer={<QidoButton onClick={close}>{t('buttons.ok')}</QidoButton>}
    >
      <p className={dialog.body}>{t('flash.errors.something_went_wrong')}</p>
    </Dialog>
  )
})
