/*
 * Builds the bar above the viewer: caption, zoom buttons, tool menus, save and fullscreen. All of
 * it is derived from the active source of the board, so switching the active tile redraws the bar
 * without any state of its own. Presses go back to the board or to the source's store, and the
 * active tile is passed along for zooming. Caption and tool menus observe the board separately, so
 * each can redraw by itself.
 */
import { observer } from 'mobx-react-lite'
import { attempt } from 'src/components/attempt'
import { Button } from 'src/components/UI/Button/Button'
import { classNames } from 'src/components/UI/class-names'
import { SubHeader } from 'src/components/UI/SubHeader/SubHeader'
import { useTranslation } from 'src/components/UI/use-translation'
import { PanelId } from 'src/core/base/panel-id'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { VIEWER_BINDS } from 'src/core/viewer/viewer-tables'
import { type ViewerBind, ViewerToolGroup as Group } from 'src/core/viewer/viewer-tools'
import { TOOL_GROUPS } from 'src/stores/viewer/tools/bind-rules'
import { isImaging, listToolMenus } from 'src/stores/viewer/tools/tool-menus'
import type { ViewerBoard } from 'src/stores/viewer/viewer-board'
import { FullscreenButton } from '../FullscreenButton'
import { ToolMenu } from './ToolMenu'
import styles from './ViewerSubHeader.module.css'
import { useCaption } from './use-caption'

type Props = { board: ViewerBoard }

/** Whose image or which file is active, and what can be done with it. */
export const ViewerSubHeader = observer(function ViewerSubHeader({ board }: Props) {
  const t = useTranslation()
  const { cActiveSrc, oTiles } = board
  // A store with an error counts as no store, which takes the zoom buttons away. Saving does not
  // depend on this: it asks the board about the source itself.
  const store = cActiveSrc?.store?.oError ? null : cActiveSrc?.store
  return (
    <SubHeader className={styles.head} onClose={attempt(() => board.closeViewerPanel())}>
      <Caption board={board} />
      <div className={styles.tools}>
        {store?.canZoom && !isImaging(cActiveSrc?.viewMode) && (
          <>
            <Button icon="zoomIn" tooltipText={t('buttons.zoom_in')} onClick={() => store.zoomIn(oTiles.active)} />
            <Button icon="zoomOut" tooltipText={t('buttons.zoom_out')} onClick={() => store.zoomOut(oTiles.active)} />
          </>
        )}
        <ToolMenus board={board} />
        {cActiveSrc && board.canSave(cActiveSrc) && (
          <Button icon="save" tooltipText={t('buttons.save')} onClick={() => void board.saveFile(cActiveSrc.id)} />
        )}
      </div>
      <div className={styles.panel}>
        <FullscreenButton panel={PanelId.Viewer} />
      </div>
    </SubHeader>
  )
})

/** Those of Cornerstone are there as soon as it is known what is shown, and go when it can't be shown. */
const ToolMenus = observer(function ToolMenus({ board }: Props) {
  const t = useTranslation()
  const { cActiveSrc: source, cActiveBindsStore, applyBind } = board
  // Only imaging modes lose their menus on an error. For other modes the list below still decides
  // what is offered.
  if (source?.store?.oError && isImaging(source.viewMode)) return null
  // The binds store knows best; before it exists the metadata of the source has to do, and without
  // either the default modality picks the menus.
  const modality = cActiveBindsStore?.modality ?? (source?.dicomMetadata?.modality as Modality) ?? Modality.Default
  return listToolMenus(source?.viewMode, modality).map(({ group, label, icon, binds }) => {
    // Undefined for a group that is not among the tool groups. Such a group has no current tool,
    // so it gets no press handler and its glyph opens the menu.
    const tool = TOOL_GROUPS.find(name => name === group)
    // The tool last bound to the group, or its first one while nothing is bound. It lends the
    // group its glyph when the group has none, and a press on the glyph chooses it again.
    const current = (tool && cActiveBindsStore?.oBinds[tool]) ?? binds[0]
    const choose = (bind: ViewerBind) => attempt(() => applyBind(group, bind))()
    return (
      <ToolMenu
        key={group}
        label={label}
        icon={icon ?? VIEWER_BINDS[current].icon}
        binds={binds}
        isActive={cActiveBindsStore?.cActiveBindGroup === group}
        isOn={board.isBindOn}
        reason={group === Group.Actions3d ? t('content.descriptions.no_3d_yet') : undefined}
        onChoose={choose}
        onPress={tool && cActiveBindsStore ? () => choose(current) : undefined}
      />
    )
  })
})

const Caption = observer(function Caption({ board }: Props) {
  const { cActiveSrc: source, oTiles } = board
  // The facts come from the viewport of the active tile, as the same source may have more than
  // one. While there are none, the caption falls back to the metadata of the source.
  const { name, born, facts } = useCaption(source, source?.store?.getViewportByTile?.(oTiles.active)?.cFacts)
  // An empty born still marks a patient, hence the test against undefined for the class, but it
  // prints nothing. The dash before it appears only when there is a name to part it from.
  return (
    <h2 className={styles.caption}>
      <span className={classNames(styles.whose, born !== undefined && styles.patient)}>
        <span className={styles.name}>{name}</span>
        {born && <span className={styles.born}>{name ? ` - ${born}` : born}</span>}
      </span>
      {facts.length > 0 && <small className={styles.facts}>{facts.join(' - ')}</small>}
    </h2>
  )
})
