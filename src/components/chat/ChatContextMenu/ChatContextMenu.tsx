/*
 * Draws a copy menu at the place that the chat store holds, and nothing while it holds none. The
 * copy command works on the selection of the document at the time of the click, so the selection
 * must outlive the opening of the menu.
 */
import { observer } from 'mobx-react-lite'
import { useSession } from '../../contexts'
import { ActionButton } from '../../UI/ActionButton/ActionButton'
import { ContextMenu } from '../../UI/ContextMenu/ContextMenu'
import { useTranslation } from '../../UI/use-translation'

/** Copies what is selected in the chat. */
export const ChatContextMenu = observer(function ChatContextMenu() {
  const t = useTranslation()
  const { oCtxMenu, closeCtxMenu } = useSession().chatStore
  if (!oCtxMenu) return null
  return (
    <ContextMenu at={oCtxMenu} onClose={closeCtxMenu}>
      <ActionButton icon="copy" onClick={() => document.execCommand('copy')}>
        {t('buttons.copy')}
      </ActionButton>
    </ContextMenu>
  )
})
