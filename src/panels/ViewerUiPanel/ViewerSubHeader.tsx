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
import { VIEWER_LAYOUTS, type ViewerLayout } from 'src/core/viewer/viewer-sources'
import { VIEWER_BINDS } from 'src/core/viewer/viewer-tables'
import { ViewerAction } from 'src/core/viewer/viewer-tools'
import { takeScreenshot } from 'src/stores/viewer/take-screenshot'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'
import { useCaption } from './use-caption'
import styles from './ViewerSubHeader.module.css'

type Props = { board: ViewerBoard }

const SCREENSHOTS = [ViewerAction.MiscSsFromActiveTile, ViewerAction.MiscSsFromAllTiles] as const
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
        {store?.canZoom && (
          <>
            <Button icon="zoomIn" tooltipText={t('buttons.zoom_in')} onClick={() => store.zoomIn(oTiles.active)} />
            <Button icon="zoomOut" tooltipText={t('buttons.zoom_out')} onClick={() => store.zoomOut(oTiles.active)} />
          </>
        )}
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
          {() =>
            SCREENSHOTS.map(action => (
              <ActionButton
                key={action}
                icon={VIEWER_BINDS[action].icon}
                onClick={attempt(() =>
                  takeScreenshot(board, action === ViewerAction.MiscSsFromActiveTile ? oTiles.active : undefined),
                )}
              >
                {t(VIEWER_BINDS[action].label)}
              </ActionButton>
            ))
          }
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

const Caption = observer(function Caption({ board }: Props) {
  const [name, ...facts] = useCaption(board.cActiveSrc)
  return (
    <h2 className={styles.caption}>
      <span className={styles.name}>{name}</span>
      {facts.length > 0 && <small className={styles.facts}>{facts.join(' - ')}</small>}
    </h2>
  )
})
