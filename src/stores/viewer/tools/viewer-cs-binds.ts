import { actionBound, computed, observable, observableRef, reaction } from 'mobx'
import { BaseStore } from 'src/core/base/base-store'
import { bind, log } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { Modality } from 'src/core/viewer/dicom-kinds'
import type { TileName } from 'src/core/viewer/viewer-sources'
import { VIEWER_MENU_GROUPS } from 'src/core/viewer/viewer-tables'
import {
  ViewerAction as Action,
  type ViewerBind,
  ViewerMouseTool as Tool,
  ViewerToolGroup as Group,
} from 'src/core/viewer/viewer-tools'
import { DicomParserService, type DicomTagRow } from 'src/imaging/files/dicom-parser-service'
import { onAnnotationCompleted, setAnnotationStyle } from 'src/imaging/pixels/tools'
import type { SessionStore } from '../../session/session-store'
import type { ModalityBinds } from '../../settings/user-settings'
import type { CsRenderer } from '../images/cs-renderer'
import type { CsRendererViewportStore } from '../images/cs-renderer-viewport-store'
import { isMouseTool } from './bind-rules'

/** Done to every image that is opened. The layout belongs to all tiles. */
const FIRST_ACTIONS = [Group.ActionsZoom, Group.ActionsCtrst, Group.ActionsMove, Group.ActionsMisc] as const

/**
 * The tools of one imaging source: what its menus show and do. A tool is taken in every tile that shows the source, an
 * action is done in one.
 */
export class ViewerCsBinds extends BaseStore {
  @observableRef accessor oBinds: ModalityBinds
  /** The tool of the main button. */
  @observable accessor oActiveBind: Tool
  /** Everything that the shown image's file says, while somebody reads it. */
  @observableRef accessor oDicomTagList: readonly DicomTagRow[] | null = null
  @observable accessor oShowShortcuts = false
  private readonly begun = new WeakSet<CsRendererViewportStore>()

  constructor(
    private readonly session: Pick<SessionStore, 'userSettingsStore'>,
    private readonly renderer: CsRenderer,
    readonly modality: Modality,
    private readonly getSavedBinds: () => ModalityBinds,
    private readonly getFilm: (tile: TileName) => CsRendererViewportStore | undefined,
  ) {
    super('ViewerCsBinds')
    const binds = getSavedBinds()
    this.oBinds = binds
    this.oActiveBind = binds[binds.selectedGroup]
    const { userSettingsStore: settings } = session
    if (Environment.isMobileOs) this.setupReactions(onAnnotationCompleted(this.returnToZoom))
    this.setupReactions(
      reaction(
        () => [...renderer.oViewports.values()],
        viewports => {
          for (const { _toolStore: tools } of viewports) {
            tools.toggleTool(this.oActiveBind)
            if (Environment.isMobileOs) tools.onNoText = () => this.setActiveBind(Tool.ZoomUpDown)
            tools.assignClickTools(settings.oViewerRightClickBind, settings.oViewerMiddleClickBind)
          }
        },
        { fireImmediately: true },
      ),
      reaction(() => settings.oViewerCsLineThickness, setAnnotationStyle, { fireImmediately: true }),
      reaction(
        () => [settings.oViewerRightClickBind, settings.oViewerMiddleClickBind] as const,
        buttons => {
          for (const { _toolStore } of renderer.oViewports.values()) _toolStore.assignClickTools(...buttons)
        },
      ),
      reaction(
        () => [...renderer.oViewports].filter(([, { oShownIndex }]) => oShownIndex !== null),
        drawn => drawn.forEach(([tile, viewport]) => this.begin(tile, viewport)),
      ),
    )
  }

  /** The menu to which the active tool belongs. */
  @computed get cActiveBindGroup(): Group | null {
    return VIEWER_MENU_GROUPS.find(({ binds }) => binds.includes(this.oActiveBind))?.group ?? null
  }

  /** Whether the menus show it as switched on in this tile. */
  isOn(bind: ViewerBind, tile: TileName): boolean {
    const viewport = this.renderer.oViewports.get(tile)
    if (bind === Action.MiscToggleLabel) return !this.oBinds.ActionsMisc[bind]
    if (bind === Action.CtrstInvert) return Boolean(viewport?.oView?.isInverted)
    if (bind === Action.MoveCinePlay) return Boolean(this.getFilm(tile)?._toolStore.oCinePlayOptions)
    return bind === this.oActiveBind
  }

  /** Takes a tool, or does something with the image in a tile; false when there is no image. */
  @bind @log('bind', 'tile') toggleTool(bind: ViewerBind, tile: TileName): boolean {
    const viewport = this.renderer.oViewports.get(tile)
    if (!viewport) return false
    if (isMouseTool(bind)) this.setActiveBind(bind)
    else if (bind === Action.MoveCinePlay) this.getFilm(tile)?._toolStore.toggleCinePlayTool()
    else if (bind === Action.MiscViewHelp) this.setShowShortcuts(true)
    else if (bind === Action.MiscViewTags) void this.viewTags(viewport)
    else viewport.applyAction(bind)
    return true
  }

  /** A finger that would go on drawing can't look around. */
  @bind private returnToZoom(id: string) {
    const isOwn = [...this.renderer.oViewports.values()].some(({ oAnnotations }) => oAnnotations.has(id))
    if (isOwn) this.setActiveBind(Tool.ZoomUpDown)
  }

  @actionBound private setActiveBind(tool: Tool) {
    this.oActiveBind = tool
    for (const { _toolStore } of this.renderer.oViewports.values()) _toolStore.toggleTool(tool)
  }
  @actionBound setBinds(binds: ModalityBinds) {
    this.oBinds = binds
  }
  @actionBound setShowShortcuts(value: boolean) {
    this.oShowShortcuts = value
  }
  @actionBound private setDicomTagList(value: readonly DicomTagRow[] | null) {
    this.oDicomTagList = value
  }
  @bind closeViewTags() {
    this.setDicomTagList(null)
  }

  private async viewTags(viewport: CsRendererViewportStore) {
    const dataset = viewport.cIsBroken ? undefined : viewport.getDataset() // behind a damaged image lies the one before
    if (!dataset) return
    const parser = new DicomParserService()
    parser.updateDataset(dataset)
    this.setDicomTagList(await parser.getTagList(this.session.userSettingsStore.oUse24HourTime))
  }

  /** An examination runs as a film only if it was taken as one. Two views have one film, which waits for the first. */
  private canBegin(action: Action, tile: TileName): boolean {
    if (action !== Action.MoveCinePlay) return true
    const isFallback = this.getFilm(tile)?._toolStore.getFpsFromDicomMetadata().isFallback
    return !this.isOn(action, tile) && !(isFallback && this.modality === Modality.XA)
  }

  /** What the user's settings say for this kind of image is done to the first one in a tile; not what a menu did elsewhere. */
  private begin(tile: TileName, viewport: CsRendererViewportStore) {
    if (this.begun.has(viewport)) return
    this.begun.add(viewport)
    const binds = this.getSavedBinds()
    for (const group of FIRST_ACTIONS) {
      for (const [action, isOn] of Object.entries(binds[group])) {
        if (isOn && this.canBegin(action as Action, tile)) this.toggleTool(action as Action, tile)
      }
    }
  }
}
