/*
 * Builds the menu of one file out of a list of actions, each with its own condition, and draws
 * them as buttons once the menu is asked for its content. The file comes from one context and its
 * message from another, as viewing and saving all concern the message. Copying works on the page
 * itself, through the selection and the browser's copy command.
 */
import { observer } from 'mobx-react-lite'
import { attempt } from 'src/components/attempt'
import { useMessage, useMessageFile, useSession } from 'src/components/contexts'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { ActionGroup } from 'src/components/UI/ActionButton/ActionGroup'
import type { IconName } from 'src/components/UI/Icon/Icon'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { useTranslation } from 'src/components/UI/use-translation'
import { BaseStore } from 'src/core/base/base-store'
import { FILE_PREVIEW_CLASS } from 'src/core/html/clipboard-html'
import { Environment } from 'src/core/environment/environment'
import { describeFileSize } from 'src/core/media/file-size'
import { VIEWABLE_ATTACHMENT_TYPES } from 'src/core/viewer/viewer-sources'
import type { TextKey } from 'src/core/language/i18n'
import { MessageFileViewModel } from 'src/stores/chat/message-file-view-model'
import { nameFile } from '../FilePreview/file-tile'
import styles from './FilePreviewPopup.module.css'

/** Copies a tile as if somebody had selected it: the message around it decides what the clipboard gets. */
function copyTile(place: HTMLElement) {
  const tile = place.querySelector(`.${FILE_PREVIEW_CLASS}`)
  // Can be null by the standard; then nothing is selected and the error below is shown.
  const selection = document.getSelection()
  let isCopied = false
  if (tile && selection) {
    const range = document.createRange()
    // Takes in the tile's own element and not just its content, so that whoever handles the copy
    // event finds the whole tile in the selection.
    range.selectNode(tile)
    selection.removeAllRanges()
    selection.addRange(range)
    // Fires the copy event at once, while the selection still stands, and returns false if the
    // command was not carried out. The selection may therefore be cleared right after it. What the
    // user had selected before is lost.
    isCopied = document.execCommand('copy')
    selection.removeAllRanges()
  }
  // Reached in three cases: no tile in this place, no selection, or a refused command.
  if (!isCopied) BaseStore.emitError({ message: 'flash.errors.copy_failed' })
}

/** What can be done with a file of a message. */
export const FilePreviewPopup = observer(function FilePreviewPopup({ className }: { className?: string }) {
  const t = useTranslation()
  const { chatStore } = useSession()
  const message = useMessage()
  const { data, el, oDir, oExist, oLooksOther } = useMessageFile()
  const { saveFile, saveAllFiles } = chatStore._chatFileSaveStore
  const size = describeFileSize(data.size)
  const icon = MessageFileViewModel.getFileIcon(data.attachmentType, data.dicomMetadata?.sopClassType)
  const isViewable = VIEWABLE_ATTACHMENT_TYPES.includes(data.attachmentType)

  // `run` may return a promise or nothing; `attempt` wraps each of them at the button.
  const actions: { text: TextKey; icon: IconName; enabled: boolean; run: () => unknown }[] = [
    {
      text: 'buttons.view',
      icon: 'viewerPanel',
      enabled: oExist && isViewable,
      run: () => message.openInViewer(data.id),
    },
    { text: 'buttons.copy', icon: 'copy', enabled: oExist, run: () => copyTile(el) },
    { text: 'buttons.save', icon: 'save', enabled: oExist, run: () => oDir && saveFile({ ...data, dir: oDir }) },
  ]
  // Saving all is offered in the app alone, and from two files on; with one it would do the same
  // as "save".
  if (Environment.isApp && message.oFilesMap.size > 1) {
    const run = () => saveAllFiles(message)
    actions.push({ text: 'buttons.save_all', icon: 'save', enabled: message.cHasSomeFile, run })
  }
  // If the file looks other than its data says, just its name is passed on, so `nameFile` can't
  // name it by its series.
  return (
    <PopupActions
      className={className}
      openerIcon={icon}
      openerTooltipText={nameFile(oLooksOther ? { name: data.name } : data)}
      openerClassName={styles.opener}
    >
      {() => (
        <ActionGroup
          title={
            <>
              {data.name}
              <span className={styles.size}>{size}</span>
            </>
          }
        >
          {actions.map(({ text, icon: glyph, enabled, run }) => (
            <ActionButton key={text} icon={glyph} disabled={!enabled} onClick={attempt(run)}>
              {t(text)}
            </ActionButton>
          ))}
        </ActionGroup>
      )}
    </PopupActions>
  )
})
