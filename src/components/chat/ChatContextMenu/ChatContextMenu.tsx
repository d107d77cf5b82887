import { observer } from 'mobx-react-lite'
import { useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { FloatActions } from '../../UI/PopupActions/FloatActions'
import { Portal, PortalTarget } from '../../UI/Portal/Portal'
import { useTranslation } from '../../UI/use-translation'

/** Copies what is selected in the chat. */
export const ChatContextMenu = observer(function ChatContextMenu() {
  const t = useTranslation()
  const { oCtxMenu, closeCtxMenu } = useSession().chatStore
  if (!oCtxMenu) return null
  const copy = () => {
    document.execCommand('copy')
    closeCtxMenu()
  }
  return (
    <Portal target={PortalTarget.CtxMenu}>
      <FloatActions actionsRect={{ left: oCtxMenu.left, top: oCtxMenu.top }} onClose={closeCtxMenu}>
        <ActionButton icon="copy" onClick={copy}>
          {t('buttons.copy')}
        </ActionButton>
      </FloatActions>
    </Portal>
  )
})
