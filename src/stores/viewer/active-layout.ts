import { type Modality, VOLUME_MODALITIES } from 'src/core/viewer/dicom-kinds'
import { VIEWER_3D_LAYOUTS, type ViewerAction as Action, ViewerToolGroup as Group } from 'src/core/viewer/viewer-tools'
import { VIEWER_LAYOUTS, type ViewerLayout } from 'src/core/viewer/viewer-sources'
import type { ModalityBinds } from '../settings/user-settings'

export function getActiveLayoutFromBindGroup(modality: Modality, binds: ModalityBinds, is3d: boolean): Action | null {
  if (is3d && !VOLUME_MODALITIES.includes(modality)) return null
  const switches = is3d ? binds[Group.Actions3d] : binds[Group.ActionsLayout]
  const layouts = is3d ? VIEWER_3D_LAYOUTS : (Object.keys(switches) as Action[])
  return layouts.find(layout => switches[layout]) ?? null
}

const LAYOUTS = Object.keys(VIEWER_LAYOUTS) as ViewerLayout[]

/** With which images of a kind open, but without tiles that no series could fill. */
export function getFirstLayout(modality: Modality, binds: ModalityBinds, series: number): ViewerLayout {
  const wanted = getActiveLayoutFromBindGroup(modality, binds, false) as ViewerLayout | null
  const count = Math.min(wanted ? VIEWER_LAYOUTS[wanted].count : 1, series)
  return LAYOUTS.find(layout => VIEWER_LAYOUTS[layout].count >= count)!
}
