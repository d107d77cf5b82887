import { Modality, VOLUME_MODALITIES } from 'src/core/viewer/dicom-kinds'
import {
  VIEWER_3D_LAYOUTS,
  ViewerAction,
  type ViewerAction as Action,
  ViewerToolGroup as Group,
} from 'src/core/viewer/viewer-tools'
import { VIEWER_LAYOUTS, type ViewerLayout, ViewMode } from 'src/core/viewer/viewer-sources'
import type { ModalityBinds } from '../settings/user-settings'
import type { ShownSource } from './sources/viewer-source'

export function getActiveLayoutFromBindGroup(modality: Modality, binds: ModalityBinds, is3d: boolean): Action | null {
  if (is3d && !VOLUME_MODALITIES.includes(modality)) return null
  const switches = is3d ? binds[Group.Actions3d] : binds[Group.ActionsLayout]
  const layouts = is3d ? VIEWER_3D_LAYOUTS : (Object.keys(switches) as Action[])
  return layouts.find(layout => switches[layout]) ?? null
}

const LAYOUTS = Object.keys(VIEWER_LAYOUTS) as ViewerLayout[]

/** Narrower ones show less than whose image it is, and when it was taken. */
const MIN_TILE_PX = 280

/** With which images of a kind open, but without tiles that no series could fill, or that would be too small. */
export function getFirstLayout(modality: Modality, binds: ModalityBinds, series: number, width: number): ViewerLayout {
  const wanted = getActiveLayoutFromBindGroup(modality, binds, false) as ViewerLayout | null
  const count = width < 2 * MIN_TILE_PX ? 1 : Math.min(wanted ? VIEWER_LAYOUTS[wanted].count : 1, series)
  return LAYOUTS.find(layout => VIEWER_LAYOUTS[layout].count >= count)!
}

type Listed = Pick<ShownSource, 'viewMode' | 'dicomMetadata'>
type Chosen = { getUserSettingsModalityBinds(modality: Modality): ModalityBinds }

/** The user's own for this kind of images. */
export function chooseLayout(
  tools: Chosen,
  { viewMode, dicomMetadata }: Listed,
  all: readonly Listed[],
  width: number,
): ViewerLayout {
  const isPhoto = viewMode === ViewMode.CsImage
  if (!dicomMetadata && !isPhoto) return ViewerAction.LayoutOneTile
  const modality = isPhoto ? Modality.Default : (dicomMetadata!.modality as Modality)
  const alike = all.filter(other => other.viewMode === (isPhoto ? ViewMode.CsImage : ViewMode.Dicom))
  return getFirstLayout(modality, tools.getUserSettingsModalityBinds(modality), alike.length, width)
}
