/** Stays active on a mouse button. Settings store the values; two of them differ from their names. */
export enum ViewerMouseTool {
  ZoomUpDown = 'ZoomUpDown',
  MovePanImg = 'MovePanImg',
  MoveStackScroll = 'MoveStackScroll',
  CtrstWindowLevel = 'ContrastWindowLevel',
  AntnFreehand = 'AntFreehand',
  AntnArrow = 'AntnArrow',
  AntnRectangle = 'AntnRectangle',
  AntnCircle = 'AntnCircle',
  AntnEllipse = 'AntnEllipse',
  AntnLength = 'AntnLength',
  AntnAngle = 'AntnAngle',
}

/** Done once, or switched on and off. */
export enum ViewerAction {
  ZoomFitScreen = 'ZoomFitScreen',
  Zoom100 = 'Zoom100',
  MoveTurn90Left = 'MoveTurn90Left',
  MoveTurn90Right = 'MoveTurn90Right',
  MoveFlipH = 'MoveFlipH',
  MoveFlipV = 'MoveFlipV',
  MoveCinePlay = 'MoveCinePlay',
  CtrstInvert = 'CtrstInvert',
  CtrstWlLung = 'CtrstWlLung',
  CtrstWlLiver = 'CtrstWlLiver',
  CtrstWlBrain = 'CtrstWlBrain',
  CtrstWlBone = 'CtrstWlBone',
  CtrstWlSoftTissue = 'CtrstWlSoftTissue',
  LayoutOneTile = 'LayoutOneTile',
  LayoutTwoTiles = 'LayoutTwoTiles',
  LayoutFourTiles = 'LayoutFourTiles',
  LayoutSixTiles = 'LayoutSixTiles',
  _3dOneTile = '3dOneTile',
  _3dFourTiles = '3dFourTiles',
  _3dFourTilesH = '3dFourTilesH',
  _3dFourTilesV = '3dFourTilesV',
  _3dVolumeThreeTiles = '3dVolumeThreeTiles',
  _3dVolumeThreeSpotlightTiles = '3dVolumeThreeSpotlightTiles',
  _3dReferenceLines = '3dReferenceLines',
  _3dCrossLines = '3dCrossLines',
  MiscReset = 'MiscReset',
  MiscViewTags = 'MiscViewTags',
  MiscViewHelp = 'MiscViewHelp',
  MiscSsFromActiveTile = 'MiscSsFromActiveTile',
  MiscSsFromAllTiles = 'MiscSsFromAllTiles',
  MiscToggleLabel = 'MiscToggleLabel',
}

export type ViewerBind = ViewerMouseTool | ViewerAction

/** Switching one on switches the others off. */
export const VIEWER_3D_LAYOUTS: readonly ViewerAction[] = [
  ViewerAction._3dOneTile,
  ViewerAction._3dFourTiles,
  ViewerAction._3dFourTilesH,
  ViewerAction._3dFourTilesV,
  ViewerAction._3dVolumeThreeTiles,
  ViewerAction._3dVolumeThreeSpotlightTiles,
]

/** The mouse buttons whose tool the user chooses. */
export enum MouseButtonBind {
  Right = 'Right',
  Middle = 'Middle',
}

/** A tool group has one selected tool, an action group a set of switches. */
export enum ViewerToolGroup {
  Zoom = 'Zoom',
  Move = 'Move',
  Contrast = 'Contrast',
  Annotation = 'Annotation',
  ActionsMove = 'ActionsMove',
  ActionsCtrst = 'ActionsCtrst',
  ActionsZoom = 'ActionsZoom',
  ActionsLayout = 'ActionsLayout',
  Actions3d = 'Actions3d',
  ActionsMisc = 'ActionsMisc',
}
