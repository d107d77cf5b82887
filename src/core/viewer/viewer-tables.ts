/*
 * Describes each tool and action of the viewer once, in VIEWER_BINDS, with its icon, tooltip and
 * the sources it is offered for. Two further tables arrange the same binds by their enum values:
 * one for the bind editor in the settings, one for the toolbar. Several lists are shared between
 * groups, so reordering one of them changes each place that uses it. A new bind needs an entry in
 * VIEWER_BINDS, which the compiler demands, and a place in one toolbar menu, which only the test
 * demands.
 */
import { type Modality, VOLUME_MODALITIES, WINDOW_PRESET_MODALITIES } from './dicom-kinds'
import type { KeyUnder, TextKey } from '../language/i18n'
import {
  ViewerAction as Action,
  ViewerToolGroup as Group,
  ViewerMouseTool as Tool,
  type ViewerBind,
} from './viewer-tools'

/**
 * `Icon` is plain string where entries are merely checked, and one literal name where bind()
 * creates them.
 */
type ViewerBindEntry<Icon = string> = {
  icon: Icon
  /** The tooltip's text id. */
  label: TextKey
  /** Offered for every kind of source, also outside Cornerstone. */
  isGlobal: boolean
  /** Offered for DICOM sources only. */
  isMedical: boolean
  /**
   * Only entries made with VOLUME or PRESET have this key; on the others it is missing, not an
   * empty list.
   */
  enabledModalities?: readonly Modality[]
}

/**
 * What an entry may change of bind()'s defaults. A key that is left out keeps its default, so each
 * constant below names only what differs.
 */
type Availability = Partial<Pick<ViewerBindEntry, 'isGlobal' | 'isMedical' | 'enabledModalities'>>

const GLOBAL: Availability = { isGlobal: true }
const MEDICAL: Availability = { isMedical: true }
/**
 * Narrows twice: to DICOM sources, and among those to the listed modalities. PRESET does the same
 * with the modalities for window presets.
 */
const VOLUME: Availability = { isMedical: true, enabledModalities: VOLUME_MODALITIES }
const PRESET: Availability = { isMedical: true, enabledModalities: WINDOW_PRESET_MODALITIES }

/**
 * The `const` type parameter keeps the icon's literal type: bind('cvZoom100', 'zoom100') returns a
 * ViewerBindEntry<'cvZoom100'>, with the label 'tooltips.viewer_bind_zoom100'. Without it the icon
 * names in VIEWER_BINDS would widen to string.
 */
function bind<const Icon>(
  icon: Icon,
  name: KeyUnder<'tooltips.viewer_bind'>,
  availability?: Availability,
): ViewerBindEntry<Icon> {
  // The spread comes last so that the given availability wins over the two defaults. With VOLUME,
  // isMedical turns true and enabledModalities is added, while isGlobal stays false; without an
  // availability both flags stay false.
  return { icon, label: `tooltips.viewer_bind_${name}`, isGlobal: false, isMedical: false, ...availability }
}

/**
 * The keys are the enums' values, not their member names: Tool.CtrstWindowLevel stands under
 * 'ContrastWindowLevel', Action._3dOneTile under '3dOneTile'. `satisfies` makes a missing bind a
 * compile error, yet leaves each entry its narrow icon type, which a type annotation would lose.
 */
export const VIEWER_BINDS = {
  [Tool.ZoomUpDown]: bind('cvZoomUpDown', 'zoom_up_down'),
  [Action.ZoomFitScreen]: bind('cvZoomFitToScreen', 'zoom_fit_screen'),
  [Action.Zoom100]: bind('cvZoom100', 'zoom100'),
  [Tool.MovePanImg]: bind('cvPanImage', 'move_pan_img'),
  [Tool.MoveStackScroll]: bind('cvStackScrolling', 'move_stack_scroll', VOLUME),
  [Action.MoveCinePlay]: bind('cvCineModePlay', 'move_cine_play', MEDICAL),
  [Action.MoveTurn90Left]: bind('cvTurn90Left', 'move_turn_90_left'),
  [Action.MoveTurn90Right]: bind('cvTurn90Right', 'move_turn_90_right'),
  [Action.MoveFlipH]: bind('cvFlipHorizontal', 'move_flip_horizontal'),
  [Action.MoveFlipV]: bind('cvFlipVertical', 'move_flip_vertical'),
  [Tool.CtrstWindowLevel]: bind('cvWindowLevel', 'ctrst_window_level'),
  [Action.CtrstWlLung]: bind('cvWlLung', 'ctrst_wl_lung', PRESET),
  [Action.CtrstWlLiver]: bind('cvWlLiver', 'ctrst_wl_liver', PRESET),
  [Action.CtrstWlBrain]: bind('cvWlBrain', 'ctrst_wl_brain', PRESET),
  [Action.CtrstWlBone]: bind('cvWlBone', 'ctrst_wl_bone', PRESET),
  [Action.CtrstWlSoftTissue]: bind('cvWlSoftTissue', 'ctrst_wl_soft_tissue', PRESET),
  [Action.CtrstInvert]: bind('cvInvert', 'ctrst_invert'),
  [Tool.AntnFreehand]: bind('cvFreehand', 'antn_freehand'),
  [Tool.AntnArrow]: bind('cvArrow', 'antn_arrow'),
  [Tool.AntnRectangle]: bind('cvRectangle', 'antn_rectangle'),
  [Tool.AntnCircle]: bind('cvCircle', 'antn_circle'),
  [Tool.AntnEllipse]: bind('cvElypse', 'antn_ellipse'),
  [Tool.AntnLength]: bind('cvLengthMeasurement', 'antn_length'),
  [Tool.AntnAngle]: bind('cvAngleMeasurement', 'antn_angle'),
  [Action.LayoutOneTile]: bind('cv1Tile', 'layout_one_tile', GLOBAL),
  [Action.LayoutTwoTiles]: bind('cv2Tiles', 'layout_two_tiles', GLOBAL),
  [Action.LayoutFourTiles]: bind('cv4Tiles', 'layout_four_tiles', GLOBAL),
  [Action.LayoutSixTiles]: bind('cv6Tiles', 'layout_six_tiles', GLOBAL),
  [Action._3dOneTile]: bind('cv3dIn1Tile', '3d_in_one_tile', VOLUME),
  [Action._3dFourTiles]: bind('cv3dIn4Tiles', '3d_in_four_tiles', VOLUME),
  [Action._3dFourTilesH]: bind('cv3dIn4TilesHorizontal', '3d_in_four_tiles_horizontal', VOLUME),
  [Action._3dFourTilesV]: bind('cv3dIn4TilesVertical', '3d_in_four_tiles_vertical', VOLUME),
  [Action._3dVolumeThreeTiles]: bind('cvMprIn3Tiles', 'volume_in_three_tiles', VOLUME),
  [Action._3dVolumeThreeSpotlightTiles]: bind('cvMprIn3TilesSpotlight', 'volume_in_three_tiles_spotlight', VOLUME),
  [Action._3dReferenceLines]: bind('cvReferenceLines', '3d_reference_lines', VOLUME),
  [Action._3dCrossLines]: bind('cvCrossLines', '3d_cross_lines', VOLUME),
  [Action.MiscReset]: bind('cvResetAllProcessingsAndAnnotations', 'misc_reset'),
  [Action.MiscViewTags]: bind('cvDisplayDicomTags', 'misc_view_tags', MEDICAL),
  [Action.MiscSsFromActiveTile]: bind('cvScreenshotFromActiveTile', 'misc_ss_active_tile', GLOBAL),
  [Action.MiscSsFromAllTiles]: bind('cvScreenshotFromAllTiles', 'misc_ss_all_tiles', GLOBAL),
  [Action.MiscToggleLabel]: bind('cvImageDescription', 'misc_toggle_label', MEDICAL),
  [Action.MiscViewHelp]: bind('questionMark', 'misc_view_help'),
} as const satisfies Record<ViewerBind, ViewerBindEntry>

/**
 * One array serves the settings and the toolbar, so its order counts in both.
 */
const ANNOTATIONS = [
  Tool.AntnFreehand,
  Tool.AntnRectangle,
  Tool.AntnCircle,
  Tool.AntnEllipse,
  Tool.AntnArrow,
  Tool.AntnLength,
  Tool.AntnAngle,
]
const LAYOUTS = [Action.LayoutOneTile, Action.LayoutTwoTiles, Action.LayoutFourTiles, Action.LayoutSixTiles]
/**
 * The first six are the layouts of VIEWER_3D_LAYOUTS, which exclude each other. Reference lines
 * and cross lines aren't in that list, so they can be on beside a layout.
 */
const ACTIONS_3D = [
  Action._3dOneTile,
  Action._3dFourTiles,
  Action._3dFourTilesH,
  Action._3dFourTilesV,
  Action._3dVolumeThreeTiles,
  Action._3dVolumeThreeSpotlightTiles,
  Action._3dReferenceLines,
  Action._3dCrossLines,
]
/**
 * Used twice in the settings: after the window level tool in the Contrast group, and alone in
 * ActionsCtrst. The toolbar's contrast menu spells out the same actions in another order, so a new
 * one must be added there too.
 */
const CONTRAST_ACTIONS = [
  Action.CtrstInvert,
  Action.CtrstWlBone,
  Action.CtrstWlSoftTissue,
  Action.CtrstWlLiver,
  Action.CtrstWlBrain,
  Action.CtrstWlLung,
]

/**
 * A bind may stand in several of these groups: Zoom100 is in Zoom and in ActionsZoom. The Record
 * over Group makes the compiler ask for an entry when a group is added.
 */
type ViewerBindSettingsGroup = { label: TextKey | ''; isActionGroup: boolean; binds: readonly ViewerBind[] }

/** The groups of the bind editor in the settings menu. */
export const VIEWER_BIND_SETTINGS_GROUPS: Readonly<Record<Group, ViewerBindSettingsGroup>> = {
  [Group.Zoom]: {
    label: 'content.labels.zoom',
    isActionGroup: false,
    binds: [Tool.ZoomUpDown, Action.ZoomFitScreen, Action.Zoom100],
  },
  [Group.Move]: {
    label: 'content.labels.move',
    isActionGroup: false,
    binds: [Tool.MovePanImg, Tool.MoveStackScroll],
  },
  [Group.Contrast]: {
    label: 'content.labels.contrast',
    isActionGroup: false,
    binds: [Tool.CtrstWindowLevel, ...CONTRAST_ACTIONS],
  },
  [Group.Annotation]: { label: 'content.labels.annotation', isActionGroup: false, binds: ANNOTATIONS },
  [Group.ActionsMisc]: {
    label: 'content.labels.misc',
    isActionGroup: false,
    binds: [Action.MiscReset, Action.MiscViewTags, Action.MiscSsFromActiveTile, Action.MiscSsFromAllTiles],
  },
  [Group.ActionsCtrst]: { label: '', isActionGroup: true, binds: CONTRAST_ACTIONS },
  [Group.ActionsZoom]: { label: '', isActionGroup: true, binds: [Action.ZoomFitScreen, Action.Zoom100] },
  [Group.ActionsMove]: {
    label: '',
    isActionGroup: true,
    binds: [Action.MoveTurn90Left, Action.MoveTurn90Right, Action.MoveFlipV, Action.MoveFlipH, Action.MoveCinePlay],
  },
  [Group.ActionsLayout]: { label: '', isActionGroup: true, binds: LAYOUTS },
  [Group.Actions3d]: { label: '', isActionGroup: true, binds: ACTIONS_3D },
}

/**
 * Unlike the settings, the menus are an array: their order matters, and not every Group has one.
 * ActionsZoom, ActionsMove and ActionsCtrst have none, since their actions stand in the menus
 * Zoom, Move and Contrast.
 */
type ViewerMenuGroup = {
  group: Group
  label: TextKey
  /** None: the icon of the tool bound in this group. */
  icon?: 'cvLayoutGeneral' | 'cvCube' | 'misc'
  /**
   * Each bind belongs in exactly one menu, or the test of these tables fails.
   */
  binds: readonly ViewerBind[]
  /**
   * This and the modalities concern the menu as a whole. Only the 3D menu sets them, to the same
   * values that VOLUME gives each of its binds, so change both together.
   */
  isMedical?: boolean
  enabledModalities?: readonly Modality[]
}

/** The menus of the viewer's toolbar, from first to last. */
export const VIEWER_MENU_GROUPS: readonly ViewerMenuGroup[] = [
  {
    group: Group.Zoom,
    label: 'content.labels.zoom',
    binds: [Tool.ZoomUpDown, Action.ZoomFitScreen, Action.Zoom100],
  },
  {
    group: Group.Contrast,
    label: 'content.labels.contrast',
    binds: [
      Tool.CtrstWindowLevel,
      Action.CtrstInvert,
      Action.CtrstWlLung,
      Action.CtrstWlLiver,
      Action.CtrstWlBrain,
      Action.CtrstWlBone,
      Action.CtrstWlSoftTissue,
    ],
  },
  {
    group: Group.Move,
    label: 'content.labels.move',
    binds: [
      Tool.MovePanImg,
      Tool.MoveStackScroll,
      Action.MoveCinePlay,
      Action.MoveTurn90Left,
      Action.MoveTurn90Right,
      Action.MoveFlipV,
      Action.MoveFlipH,
    ],
  },
  { group: Group.Annotation, label: 'content.labels.annotation', binds: ANNOTATIONS },
  { group: Group.ActionsLayout, label: 'content.labels.layout', icon: 'cvLayoutGeneral', binds: LAYOUTS },
  {
    group: Group.Actions3d,
    label: 'content.labels.3d',
    icon: 'cvCube',
    binds: ACTIONS_3D,
    isMedical: true,
    enabledModalities: VOLUME_MODALITIES,
  },
  {
    group: Group.ActionsMisc,
    label: 'content.labels.misc',
    icon: 'misc',
    binds: [
      Action.MiscReset,
      Action.MiscViewTags,
      Action.MiscSsFromActiveTile,
      Action.MiscSsFromAllTiles,
      Action.MiscToggleLabel,
      Action.MiscViewHelp,
    ],
  },
]
