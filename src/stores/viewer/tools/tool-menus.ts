import type { Modality } from 'src/core/viewer/dicom-kinds'
import { VIEWER_BINDS, VIEWER_MENU_GROUPS } from 'src/core/viewer/viewer-tables'
import { ViewMode } from 'src/core/viewer/viewer-sources'
import { ViewerAction as Action, type ViewerBind } from 'src/core/viewer/viewer-tools'

type ToolMenu = (typeof VIEWER_MENU_GROUPS)[number]

/** They have the tools of Cornerstone. */
const IMAGING_MODES: readonly ViewMode[] = [ViewMode.CsImage, ViewMode.Dicom, ViewMode.DicomBiPlane]

export const isImaging = (viewMode: ViewMode | undefined): boolean =>
  viewMode !== undefined && IMAGING_MODES.includes(viewMode)

/** The menus with the tools that fit what is shown. Without a source there are only those that fit everything. */
export function listToolMenus(viewMode: ViewMode | undefined, modality: Modality): readonly ToolMenu[] {
  const isPicture = viewMode === ViewMode.CsImage
  const suits = ({ isMedical, enabledModalities }: Pick<ToolMenu, 'isMedical' | 'enabledModalities'>) =>
    isPicture ? !isMedical : !enabledModalities || enabledModalities.includes(modality)
  const isOffered = (bind: ViewerBind) =>
    isImaging(viewMode) ? suits(VIEWER_BINDS[bind]) : VIEWER_BINDS[bind].isGlobal && bind !== Action.MiscViewHelp
  return VIEWER_MENU_GROUPS.filter(menu => !isImaging(viewMode) || suits(menu))
    .map(menu => ({ ...menu, binds: menu.binds.filter(isOffered) }))
    .filter(({ binds }) => binds.length)
}
