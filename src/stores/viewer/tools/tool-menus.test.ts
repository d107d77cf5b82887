/*
 * Checks which menus and tools listToolMenus offers for a view mode and a modality. It reads the
 * real viewer tables, so a change to those can fail these cases too.
 */
import { expect, it } from 'vitest'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { ViewMode } from 'src/core/viewer/viewer-sources'
import { ViewerAction as Action, ViewerMouseTool as Tool } from 'src/core/viewer/viewer-tools'
import { listToolMenus } from './tool-menus'

const LAYOUTS = [Action.LayoutOneTile, Action.LayoutTwoTiles, Action.LayoutFourTiles, Action.LayoutSixTiles]
const PICTURES = [Action.MiscSsFromActiveTile, Action.MiscSsFromAllTiles]

// CT and CR differ in the 3D menu alone. For a document or an empty tile, a menu with no global
// tool left is dropped.
it.each<[string, ViewMode | undefined, Modality, string]>([
  ['a CT', ViewMode.Dicom, Modality.CT, 'Zoom Contrast Move Annotation ActionsLayout Actions3d ActionsMisc'],
  ['an X-ray', ViewMode.Dicom, Modality.CR, 'Zoom Contrast Move Annotation ActionsLayout ActionsMisc'],
  ['a photo', ViewMode.CsImage, Modality.Default, 'Zoom Contrast Move Annotation ActionsLayout ActionsMisc'],
  ['a document', ViewMode.Pdf, Modality.Default, 'ActionsLayout ActionsMisc'],
  ['an empty tile', undefined, Modality.Default, 'ActionsLayout ActionsMisc'],
])('%s has the menus that fit it', (_, viewMode, modality, groups) => {
  expect(
    listToolMenus(viewMode, modality)
      .map(({ group }) => group)
      .join(' '),
  ).toBe(groups)
})

/**
 * Expected lists follow this order, since the test filters this list and not the offered tools.
 */
const MEDICAL = [
  Tool.MoveStackScroll,
  Action.MoveCinePlay,
  Action.CtrstWlLung,
  Action.MiscViewTags,
  Action.MiscToggleLabel,
]

// For ultrasound the lung preset goes first and slice(1) then takes away stack scrolling, which
// leaves the film, the tags and the labels.
it.each([
  ['a CT', ViewMode.Dicom, Modality.CT, MEDICAL],
  ['an MR', ViewMode.Dicom, Modality.MR, MEDICAL.filter(bind => bind !== Action.CtrstWlLung)],
  ['an ultrasound', ViewMode.Dicom, Modality.US, MEDICAL.filter(bind => bind !== Action.CtrstWlLung).slice(1)],
  ['a photo', ViewMode.CsImage, Modality.Default, []],
])('%s has the medical tools that fit it', (_, viewMode, modality, expected) => {
  // Menus are flattened, so these cases do not say which menu holds a tool.
  const offered = listToolMenus(viewMode, modality).flatMap(({ binds }) => binds)
  expect(MEDICAL.filter(bind => offered.includes(bind))).toEqual(expected)
})

it('a document has layouts and screenshots, nothing else', () => {
  // The exact list also shows that MiscViewHelp is left out, and that layouts come before
  // screenshots.
  expect(listToolMenus(ViewMode.Pdf, Modality.Default).flatMap(({ binds }) => binds)).toEqual([...LAYOUTS, ...PICTURES])
})
