import { observer } from 'mobx-react-lite'
import { attempt } from 'src/components/attempt'
import { useSession } from 'src/components/contexts'
import { ActionButton } from 'src/components/UI/ActionButton/ActionButton'
import { Button } from 'src/components/UI/Button/Button'
import type { IconName } from 'src/components/UI/Icon/Icon'
import { PopupActions } from 'src/components/UI/PopupActions/PopupActions'
import { SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import { PanelId } from 'src/core/panel-id'
import { type TileName, VIEWER_LAYOUTS, type ViewerLayout } from 'src/core/viewer/viewer-sources'
import { VIEWER_BINDS, VIEWER_MENU_GROUPS } from 'src/core/viewer/viewer-tables'
import { ViewerAction, ViewerToolGroup as Group } from 'src/core/viewer/viewer-tools'
import { takeScreenshot } from 'src/stores/viewer/take-screenshot'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'
import type { SourceStore } from 'src/stores/viewer/viewer-source'
import { useCaption } from './use-caption'
import styles from './ViewerSubHeader.module.css'

type Props = { board: ViewerBoard }

const SCREENSHOTS = [ViewerAction.MiscSsFromActiveTile, ViewerAction.MiscSsFromAllTiles] as const
const IMAGE_MENUS = VIEWER_MENU_GROUPS.filter(({ group }) => [Group.Zoom, Group.Contrast, Group.Move].includes(group))
const LAYOUTS = Object.keys(VIEWER_LAYOUTS) as ViewerLayout[]

/** Whose image or which file is active, and what can be done with it. */
export const ViewerSubHeader = observer(function ViewerSubHeader({ board }: Props) {
  const t = useTranslation()
  const { panelsStore } = useSession()
  const { cActiveSrc, oTiles, oSelectedLayout, updateSelectedLayout } = board
  const isFullscreen = panelsStore.oFullscreenPanel === PanelId.Viewer
  const store = cActiveSrc?.store?.oError ? null : cActiveSrc?.store
  return (
    <SubHeader className={styles.head} onClose={board.close}>
      <Caption board={board} />
      <div className={styles.tools}>
        {store?.canZoom && !store.actions && (
          <>
            <Button icon="zoomIn" tooltipText={t('buttons.zoom_in')} onClick={() => store.zoomIn(oTiles.active)} />
            <Button icon="zoomOut" tooltipText={t('buttons.zoom_out')} onClick={() => store.zoomOut(oTiles.active)} />
          </>
        )}
        {store?.actions && <ImageMenus store={store} tile={oTiles.active} />}
        <PopupActions openerIcon="cvLayoutGeneral" openerTooltipText={t('content.labels.layout')}>
          {() =>
            LAYOUTS.map(layout => (
              <ActionButton
                key={layout}
                icon={VIEWER_BINDS[layout].icon as IconName}
                activeIcon={layout === oSelectedLayout}
                onClick={() => updateSelectedLayout(layout)}
              >
                {t(VIEWER_BINDS[layout].label)}
              </ActionButton>
            ))
          }
        </PopupActions>
        <PopupActions openerIcon="misc" openerTooltipText={t('content.labels.misc')}>
          {() => (
            <>
              {store?.actions?.includes(ViewerAction.MiscReset) && (
                <ActionButton
                  icon={VIEWER_BINDS[ViewerAction.MiscReset].icon}
                  onClick={() => store.applyAction?.(oTiles.active, ViewerAction.MiscReset)}
                >
                  {t(VIEWER_BINDS[ViewerAction.MiscReset].label)}
                </ActionButton>
              )}
              {SCREENSHOTS.map(action => (
                <ActionButton
                  key={action}
                  icon={VIEWER_BINDS[action].icon}
                  onClick={attempt(() =>
                    takeScreenshot(board, action === ViewerAction.MiscSsFromActiveTile ? oTiles.active : undefined),
                  )}
                >
                  {t(VIEWER_BINDS[action].label)}
                </ActionButton>
              ))}
            </>
          )}
        </PopupActions>
        {cActiveSrc && board.canSave(cActiveSrc) && (
          <Button icon="save" tooltipText={t('buttons.save')} onClick={() => void board.saveFile(cActiveSrc.id)} />
        )}
      </div>
      {panelsStore.cAvailableSlots > 1 && (
        <Button
          icon="fullScreen"
          tooltipText={t('content.labels.fullscreen_mode')}
          active={isFullscreen}
          pressed={isFullscreen}
          onClick={() => panelsStore.toggleFullscreenPanel(PanelId.Viewer)}
        />
      )}
    </SubHeader>
  )
})

const ImageMenus = observer(function ImageMenus({ store, tile }: { store: SourceStore; tile: TileName }) {
  const t = useTranslation()
  return IMAGE_MENUS.map(({ group, label, binds }) => (
    <PopupActions key={group} openerIcon={VIEWER_BINDS[binds[0]].icon as IconName} openerTooltipText={t(label)}>
      {() =>
        store.actions
          ?.filter(action => binds.includes(action))
          .map(action => (
            <ActionButton
              key={action}
              icon={VIEWER_BINDS[action].icon as IconName}
              onClick={() => store.applyAction?.(tile, action)}
            >
              {t(VIEWER_BINDS[action].label)}
            </ActionButton>
          ))
      }
    </PopupActions>
  ))
})

const Caption = observer(function Caption({ board }: Props) {
  const [name, ...facts] = useCaption(board.cActiveSrc)
  return (
    <h2 className={styles.caption}>
      <span className={styles.name}>{name}</span>
      {facts.length > 0 && <small className={styles.facts}>{facts.join(' - ')}</small>}
    </h2>
  )
})
