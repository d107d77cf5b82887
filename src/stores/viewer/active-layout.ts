import { type Modality, VOLUME_MODALITIES } from 'src/core/viewer/dicom-kinds'
import { VIEWER_3D_LAYOUTS, type ViewerAction as Action, ViewerToolGroup as Group } from 'src/core/viewer/viewer-tools'
import type { ModalityBinds } from '../settings/user-settings'

export function getActiveLayoutFromBindGroup(modality: Modality, binds: ModalityBinds, is3d: boolean): Action | null {
  if (is3d && !VOLUME_MODALITIES.includes(modality)) return null
  const switches = is3d ? binds[Group.Actions3d] : binds[Group.ActionsLayout]
  const layouts = is3d ? VIEWER_3D_LAYOUTS : (Object.keys(switches) as Action[])
  return layouts.find(layout => switches[layout]) ?? null
}
