/*
 * Carries out what is picked in the menus over the tiles. Layouts and the two screenshot actions
 * go to the board, and the rest goes to its store of active binds, for the active tile. isBindOn
 * reads the same board state, so the marks follow what was applied.
 */
import { makeTraceId } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { VIEWER_LAYOUTS, type ViewerLayout } from 'src/core/viewer/viewer-sources'
import { VIEWER_MENU_GROUPS } from 'src/core/viewer/viewer-tables'
import { ViewerAction, type ViewerBind, type ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import type { ViewerBoard } from '../viewer-board'
import { assignBinds } from './bind-rules'

/**
 * Keyed by group because assignBinds looks a group up here and refuses a tool that its menu does
 * not list.
 */
const MENU_GROUPS = Object.fromEntries(VIEWER_MENU_GROUPS.map(menu => [menu.group, menu]))

const isLayout = (bind: ViewerBind): bind is ViewerLayout => bind in VIEWER_LAYOUTS

/** What the menus over the tiles do, and which of their rows they mark. */
export class BoardBinds {
  readonly _id = makeTraceId('BoardBinds')

  constructor(private readonly board: ViewerBoard) {}

  @bind @log('group', 'tool') async applyBind(group: ViewerToolGroup, tool: ViewerBind): Promise<void> {
    const { board } = this
    if (isLayout(tool)) await board.updateSelectedLayout(tool)
    else if (tool === ViewerAction.MiscSsFromActiveTile) await board.screenshots.takeScreenshotFromSubHeader()
    else if (tool === ViewerAction.MiscSsFromAllTiles) await board.screenshots.takeScreenShotFromAllTiles()
    else this.toggleTool(group, tool)
  }

  private toggleTool(group: ViewerToolGroup, tool: ViewerBind) {
    const { _viewerCsSaveStore, cActiveBindsStore: store, oTiles } = this.board
    if (_viewerCsSaveStore.cSaving) return // every image waits for the answer
    if (!store?.toggleTool(tool, oTiles.active)) return
    // Reached after the tile has taken the tool. A contrast preset gives null here, so it works on
    // the image but is not kept in the binds.
    const changed = assignBinds(group, tool, store.oBinds, MENU_GROUPS)
    if (changed) store.setBinds(changed)
  }

  /** Whether a menu marks it as the present one, or as switched on. */
  @bind isBindOn(tool: ViewerBind): boolean {
    const { cActiveBindsStore, oSelectedLayout, oTiles } = this.board
    if (isLayout(tool)) return tool === oSelectedLayout
    // Before there is a store, no tool is marked.
    return cActiveBindsStore?.isOn(tool, oTiles.active) ?? false
  }
}
