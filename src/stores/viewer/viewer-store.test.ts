/*
 * Presses tools and actions of the viewer and checks what is then on, with no image on show. A
 * press goes in through `updateUserSettingsBind` for one kind of image; `getIsActiveBind` and
 * `getUserSettingsModalityBinds` tell the outcome, and the session's settings tell what was
 * stored. Each test begins with a new session, so it starts from the defaults.
 */
import { beforeEach, expect, it } from 'vitest'
import { Modality } from 'src/core/viewer/dicom-kinds'
import {
  ViewerAction as Action,
  type ViewerBind,
  ViewerMouseTool as Tool,
  ViewerToolGroup,
} from 'src/core/viewer/viewer-tools'
import type { SessionStore } from '../session/session-store'
import { createTestRoot, createTestSession, runOn } from '../settings/test-settings'
import type { UserSettingsStore } from '../settings/user-settings-store'
import { ViewerStore } from './viewer-store'

const { Zoom, Contrast, Move, Annotation, ActionsMove, ActionsLayout, Actions3d } = ViewerToolGroup

let store: ViewerStore
let settings: UserSettingsStore
beforeEach(async () => {
  runOn('shell')
  const { root } = createTestRoot()
  const session = createTestSession(root)
  settings = session.userSettingsStore
  store = new ViewerStore(root, session as unknown as SessionStore)
  // The store's getters read `tools.part` without waiting, and the import that fills it begins
  // only on use, so it has to be finished before a test calls them.
  await store.tools.use()
})

type Press = [group: ViewerToolGroup, bind: ViewerBind]
/**
 * The result follows the order of the binds looked at, not the order in which they were pressed.
 */
const activeOf = (modality: Modality, presses: Press[]) =>
  presses.filter(([group, bind]) => store.getIsActiveBind(modality, group, bind)).map(([, bind]) => bind)

it('a tool chosen for one kind of image leaves the others alone', () => {
  expect(store.getUserSettingsModalityBinds(Modality.MR).Annotation).toBe(Tool.AntnLength)
  store.updateUserSettingsBind(Annotation, Tool.AntnEllipse, Modality.MR)
  store.updateSelectedGroup(Annotation, Modality.MR)
  // Only the kind that was changed gets an entry; the others go on reading their defaults.
  expect(Object.keys(settings.oViewerModalityBinds)).toEqual(['MR'])
  expect(store.getUserSettingsModalityBinds(Modality.MR)).toMatchObject({
    selectedGroup: Annotation,
    Annotation: Tool.AntnEllipse,
    Move: Tool.MoveStackScroll,
  })
  expect(store.getUserSettingsModalityBinds(Modality.US).Annotation).toBe(Tool.AntnLength)
})

const LAYOUTS: Press[] = [Action.LayoutOneTile, Action.LayoutTwoTiles, Action.LayoutFourTiles].map(bind => [
  ActionsLayout,
  bind,
])
const VOLUMES: Press[] = [Action._3dOneTile, Action._3dFourTiles, Action._3dReferenceLines].map(bind => [
  Actions3d,
  bind,
])
const ZOOMS: Press[] = [Tool.ZoomUpDown, Action.ZoomFitScreen, Action.Zoom100].map(bind => [Zoom, bind])
const CONTRASTS: Press[] = [Tool.CtrstWindowLevel, Action.CtrstInvert, Action.CtrstWlBone].map(bind => [Contrast, bind])

// Each row holds the presses in turn, the binds looked at and those expected to be on. Some rows
// expect a bind that was never pressed: the tool for zooming up and down is on by default and
// stays on beside Zoom100. An empty list means that the tool looked at is off.
it.each<[string, Press[], Press[], ViewerBind[]]>([
  ['a layout replaces the other one', [LAYOUTS[1]], LAYOUTS, [Action.LayoutTwoTiles]],
  ['a 3D layout replaces the other one', [VOLUMES[0], VOLUMES[1]], VOLUMES, [Action._3dFourTiles]],
  ['lines stay beside a 3D layout', [VOLUMES[2], VOLUMES[0]], VOLUMES, [Action._3dOneTile, Action._3dReferenceLines]],
  ['one zoom action is on, beside the tool', [ZOOMS[1], ZOOMS[2]], ZOOMS, [Tool.ZoomUpDown, Action.Zoom100]],
  ['the contrast inverts', [CONTRASTS[1]], CONTRASTS, [Tool.CtrstWindowLevel, Action.CtrstInvert]],
  ['and back', [CONTRASTS[1], CONTRASTS[1]], CONTRASTS, [Tool.CtrstWindowLevel]],
  ['a tool takes the place of another', [[Move, Tool.MovePanImg]], [[Move, Tool.MoveStackScroll]], []],
])('%s', (_, presses, looked, expected) => {
  for (const [group, bind] of presses) store.updateUserSettingsBind(group, bind, Modality.CT)
  expect(activeOf(Modality.CT, looked)).toEqual(expected)
})

it.each<[string, ViewerToolGroup, ViewerBind]>([
  ['a preset of the contrast', Contrast, Action.CtrstWlBone],
  ['a tool of another group', Move, Tool.AntnArrow],
])('%s changes nothing', (_, group, bind) => {
  store.updateUserSettingsBind(group, bind, Modality.CT)
  // A refused press must not even leave an entry for CT behind, so the whole object is compared.
  expect(settings.oViewerModalityBinds).toEqual({})
})

it('what is on by default can be switched off', () => {
  const isPlaying = () => store.getIsActiveBind(Modality.XA, ActionsMove, Action.MoveCinePlay)
  expect(isPlaying()).toBe(true)
  // Pressing an action that is on by default turns it off, though nothing was stored for it
  // before.
  store.updateUserSettingsBind(ActionsMove, Action.MoveCinePlay, Modality.XA)
  expect(isPlaying()).toBe(false)
})

it('only volumes have a 3D layout', () => {
  const { getActiveLayoutFromBindGroup } = ViewerStore
  store.updateUserSettingsBind(Actions3d, Action._3dFourTilesV, Modality.CT)
  const binds = store.getUserSettingsModalityBinds(Modality.CT)
  // The last argument asks for the 3D layout. CT gives the one just pressed, while CR gives null
  // for the very same binds. Without it the ordinary layout counts, four tiles here, and null once
  // that group is empty.
  expect(getActiveLayoutFromBindGroup(Modality.CT, binds, true)).toBe(Action._3dFourTilesV)
  expect(getActiveLayoutFromBindGroup(Modality.CR, binds, true)).toBeNull()
  expect(getActiveLayoutFromBindGroup(Modality.CR, binds, false)).toBe(Action.LayoutFourTiles)
  expect(getActiveLayoutFromBindGroup(Modality.CR, { ...binds, ActionsLayout: {} }, false)).toBeNull()
})
