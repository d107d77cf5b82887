/*
 * Works out the binds that a kind of image starts with, by laying the groups of its modality over
 * a common base. A group is replaced whole, so CT has four tiles and not also the one tile of the
 * base. A modality without an entry, such as CR, gets the base as it is. The clone keeps changes
 * out of these shared tables.
 */
import { Modality } from 'src/core/viewer/dicom-kinds'
import { ViewerAction as Action, ViewerMouseTool as Tool, ViewerToolGroup as Group } from 'src/core/viewer/viewer-tools'
import type { ModalityBinds } from '../../settings/user-settings'

/**
 * Gives the whole group with one layout on, so that spreading it drops the layout of the base.
 */
const layout = (action: Action): Partial<ModalityBinds> => ({ [Group.ActionsLayout]: { [action]: true } })

/**
 * Groups of switches are empty objects and not left out, because isActiveBind and assignBinds look
 * inside them without a check.
 */
const BASE_BINDS: ModalityBinds = {
  selectedGroup: Group.Zoom,
  [Group.Zoom]: Tool.ZoomUpDown,
  [Group.Contrast]: Tool.CtrstWindowLevel,
  [Group.Move]: Tool.MovePanImg,
  [Group.Annotation]: Tool.AntnArrow,
  [Group.ActionsZoom]: {},
  [Group.ActionsCtrst]: {},
  [Group.ActionsMove]: {},
  [Group.ActionsLayout]: { [Action.LayoutOneTile]: true },
  [Group.Actions3d]: {},
  [Group.ActionsMisc]: {},
}

/** What a kind of image starts with in place of the base. */
const DEFAULT_MODALITY_BINDS: Readonly<Partial<Record<Modality, Partial<ModalityBinds>>>> = {
  [Modality.CT]: { Move: Tool.MoveStackScroll, Annotation: Tool.AntnEllipse, ...layout(Action.LayoutFourTiles) },
  [Modality.MR]: { Move: Tool.MoveStackScroll, Annotation: Tool.AntnLength, ...layout(Action.LayoutFourTiles) },
  [Modality.PT]: { Move: Tool.MoveStackScroll, Annotation: Tool.AntnEllipse },
  [Modality.XA]: { ActionsMove: { [Action.MoveCinePlay]: true } },
  [Modality.MG]: { Annotation: Tool.AntnEllipse, ...layout(Action.LayoutTwoTiles) },
  [Modality.NM]: layout(Action.LayoutFourTiles),
  [Modality.US]: { Annotation: Tool.AntnLength, ...layout(Action.LayoutFourTiles) },
  [Modality.ES]: layout(Action.LayoutFourTiles),
  [Modality.ECG]: { Annotation: Tool.AntnLength },
  [Modality.SM]: { Annotation: Tool.AntnLength },
}

/** A copy that may be changed. */
export const getDefaultBinds = (modality: Modality): ModalityBinds =>
  structuredClone({ ...BASE_BINDS, ...DEFAULT_MODALITY_BINDS[modality] })
