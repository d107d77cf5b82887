/*
 * Draws the floating menu for the tile that the UI store holds in oTileActions, and nothing while
 * that is unset. What the tile is comes from its data attributes: a linkPreviewUrl makes it a link
 * card, otherwise it is treated as a file. Viewing goes to the links store or the viewer, while
 * copying and deleting go back to the UI store, which knows the tile.
 */
import { observer } from 'mobx-react-lite'
import { attempt } from 'src/components/attempt'
import { useSession } from 'src/components/contexts'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { ActionGroup } from 'src/components/UI/ActionButton/ActionGroup'
import { FloatActions } from 'src/components/UI/PopupActions/FloatActions'
import { Portal, PortalTarget } from 'src/components/UI/Portal/Portal'
import { useTranslation } from 'src/components/UI/use-translation'
import { describeFileSize } from 'src/core/media/file-size'
import styles from './Wysiwyg.module.css'

/** What can be done with a file or a link card of the message being written. */
export const TileMenu = observer(function TileMenu() {
  const t = useTranslation()
  const { editorStore, viewerStore } = useSession()
  const { _editorUiStore: ui, _editorLinksStore: links, _editorFilesStore: files } = editorStore
  // The hooks stand above this return, since React needs them in the same order whether the menu
  // is open or not.
  if (!ui.oTileActions) return null
  const { tile, box } = ui.oTileActions
  const { url = '', name, linkPreviewUrl, linkPreviewTitle } = tile.dataset
  // A url that the map doesn't hold counts as 0 bytes. The size is shown only beside a name.
  const size = describeFileSize(files.urlToFileInput.get(url)?.size ?? 0)
  // A link card opens its address; a file is looked up in the viewer by its draft url. Only link
  // cards get the edit button below.
  const view = linkPreviewUrl ? () => links.open(linkPreviewUrl) : attempt(() => viewerStore.viewDraft(url))
  return (
    <Portal target={PortalTarget.Actions}>
      <FloatActions actionsRect={box} onClose={ui.closeTileActions} label={name ?? linkPreviewTitle ?? linkPreviewUrl}>
        <ActionGroup
          title={
            name && (
              <>
                {name}
                <span className={styles.size}>{size}</span>
              </>
            )
          }
        >
          <ActionButton icon="viewerPanel" onClick={view}>
            {t('buttons.view')}
          </ActionButton>
          {linkPreviewUrl && (
            <ActionButton icon="edit" onClick={() => links.editCard(tile)}>
              {t('buttons.edit')}
            </ActionButton>
          )}
          <ActionButton icon="copy" onClick={() => ui.runOnTile('copy')}>
            {t('buttons.copy')}
          </ActionButton>
          <ActionButton icon="trashcan" onClick={() => ui.runOnTile('delete')}>
            {t('buttons.delete')}
          </ActionButton>
        </ActionGroup>
      </FloatActions>
    </Portal>
  )
})
