import { Modality } from 'src/core/viewer/dicom-kinds'
import { VIEWER_BINDS } from 'src/core/viewer/viewer-tables'
import {
  VIEWER_3D_LAYOUTS,
  ViewerAction as Action,
  type ViewerBind,
  ViewerMouseTool,
  ViewerToolGroup as Group,
} from 'src/core/viewer/viewer-tools'
import type { ModalityBinds, MouseToolGroup } from '../../settings/user-settings'

/** Each has one tool; their order is that of the viewer's menus. */
export const TOOL_GROUPS: readonly MouseToolGroup[] = [Group.Zoom, Group.Contrast, Group.Move, Group.Annotation]

const MOUSE_TOOLS: readonly ViewerBind[] = Object.values(ViewerMouseTool)
/** Whether it stays on a button of the mouse; everything else is done at once. */
export const isMouseTool = (bind: ViewerBind): bind is ViewerMouseTool => MOUSE_TOOLS.includes(bind)

type ActionGroup = { [G in Group]: ModalityBinds[G] extends ViewerMouseTool ? never : G }[Group]
/** Which binds each group takes; the toolbar's menus differ from the settings. */
type BindGroups = Readonly<Partial<Record<Group, { binds: readonly ViewerBind[] }>>>

const ZOOM_ACTIONS: readonly ViewerBind[] = [Action.ZoomFitScreen, Action.Zoom100]
const is3dLayout = (bind: ViewerBind) => (VIEWER_3D_LAYOUTS as readonly ViewerBind[]).includes(bind)

/** The actions that stand among the tools of a group, but are kept as switches. */
function switchesOf(bind: ViewerBind): ActionGroup | null {
  if (ZOOM_ACTIONS.includes(bind)) return Group.ActionsZoom
  return bind === Action.CtrstInvert ? Group.ActionsCtrst : null
}

export function isActiveBind(binds: ModalityBinds, group: Group, bind: ViewerBind): boolean {
  const value = binds[switchesOf(bind) ?? group]
  return typeof value === 'string' ? value === bind : Boolean(value[bind as Action])
}

/** What a press on a tool or an action makes of the binds; null where it changes nothing. */
export function assignBinds(
  group: Group,
  bind: ViewerBind,
  binds: ModalityBinds,
  groups: BindGroups,
): ModalityBinds | null {
  if (!groups[group]?.binds.includes(bind)) return null
  const action = bind as Action
  const toggle = (name: ActionGroup) => ({ ...binds, [name]: { ...binds[name], [action]: !binds[name][action] } })

  if (group === Group.ActionsLayout) return { ...binds, [group]: { [action]: true } }
  if (group === Group.ActionsMove || group === Group.ActionsMisc) return toggle(group)
  if (group === Group.Actions3d) {
    if (!is3dLayout(bind)) return toggle(group)
    const lines = Object.entries(binds[group]).filter(([name]) => !is3dLayout(name as Action))
    return { ...binds, [group]: { ...Object.fromEntries(lines), [action]: true } }
  }
  if (ZOOM_ACTIONS.includes(bind)) return { ...binds, [Group.ActionsZoom]: { [action]: true } }
  if (bind === Action.CtrstInvert) return toggle(Group.ActionsCtrst)
  // The contrast has one tool only; its presets are applied to an image and not kept.
  return group === Group.Contrast || group === Group.ActionsCtrst ? null : { ...binds, [group]: bind }
}

/** Whether the settings offer it for a kind of image. */
export function isOfferedForModality(bind: ViewerBind, modality: Modality): boolean {
  const { isMedical, enabledModalities } = VIEWER_BINDS[bind]
  if (enabledModalities && !enabledModalities.includes(modality)) return false
  return !isMedical || modality !== Modality.Default
}
