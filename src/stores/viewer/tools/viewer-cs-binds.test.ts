/*
 * Checks how ViewerCsBinds carries tools and switches to the tiles that show a series. Imaging
 * modules are mocked, and renderers and viewports are plain objects with just the members that a
 * test needs. A test takes a tool through toggleTool and then looks at what the binds hold or what
 * reached the viewport.
 */
import { setTimeout } from 'node:timers/promises'
import { observable, runInAction } from 'mobx'
import { expect, test, vi } from 'vitest'
import { Environment } from 'src/core/environment/environment'
import { Modality } from 'src/core/viewer/dicom-kinds'
import { TileName } from 'src/core/viewer/viewer-sources'
import { ViewerAction, ViewerMouseTool, ViewerToolGroup } from 'src/core/viewer/viewer-tools'
import type { CsRenderer } from '../images/cs-renderer'
import type { CsRendererViewportStore } from '../images/cs-renderer-viewport-store'
import { CsToolStore } from './cs-tool-store'
import { getDefaultBinds } from './default-binds'
import { ViewerCsBinds } from './viewer-cs-binds'

vi.mock('src/imaging/pixels/tools', () => ({
  setAnnotationStyle() {},
  onAnnotationCompleted: () => () => {},
  ImageTools: class {
    /**
     * CsToolStore gives this to a reaction that fires at once, so it has to exist although nothing
     * here checks it.
     */
    hold() {}
  },
}))
vi.mock('src/imaging/files/dicom-parser-service', () => ({
  DicomParserService: class {
    updateDataset() {}
    getTagList = async () => ['a row']
  },
}))

const { Tile1, Tile2 } = TileName

/** What a tile shows of a series that is drawn already. */
const makeViewport = () => ({
  oShownIndex: 0,
  applyAction: vi.fn(),
  getDataset: vi.fn(),
  _toolStore: { toggleTool: vi.fn(), assignClickTools: vi.fn() },
})

/**
 * The default is made anew on each call, so tests do not share binds.
 */
const open = (renderer: object, saved = getDefaultBinds(Modality.CT)) =>
  new ViewerCsBinds(
    { userSettingsStore: {} } as never,
    renderer as CsRenderer,
    Modality.CT,
    () => saved,
    () => undefined,
  )

// ZoomUpDown is what the default binds of CT hold for their selected group; elsewhere the arrow
// stays in hand.
test.each([
  [true, ViewerMouseTool.ZoomUpDown],
  [false, ViewerMouseTool.AntnArrow],
])('on a phone (%s), a finger can look around again after an arrow without a text', (isPhone, tool) => {
  vi.spyOn(Environment as { isMobileOs: boolean }, 'isMobileOs', 'get').mockReturnValue(isPhone)
  const tools = new CsToolStore({} as CsRendererViewportStore)
  const binds = open({ oViewports: new Map([[Tile1, { ...makeViewport(), _toolStore: tools }]]) })
  binds.toggleTool(ViewerMouseTool.AntnArrow, Tile1)
  // A lone space is trimmed to nothing, which makes the store call onNoText. No text was asked
  // for, so there is no callback to answer.
  tools.confirmRequestTextCb(' ')
  expect([binds.oActiveBind, tools.oActiveTool]).toEqual([tool, tool])
  vi.restoreAllMocks()
})

test.each([
  [false, ['a row']],
  [true, null],
])(
  'whoever asks what the file of an image says (damaged: %s) reads nothing of the one before it',
  async (cIsBroken, rows) => {
    // A dataset is there in both cases, so cIsBroken alone makes the difference.
    const viewport = { ...makeViewport(), cIsBroken, getDataset: () => ({}) }
    const binds = open({ oViewports: new Map([[Tile1, viewport]]) })
    binds.toggleTool(ViewerAction.MiscViewTags, Tile1)
    // The rows come through a promise, which settles before this timer does.
    await setTimeout()
    expect(binds.oDicomTagList).toEqual(rows)
  },
)

test('in another tile a series is shown as the user’s settings say, under the tool that was taken meanwhile', () => {
  // Not deep, so the viewports stay plain objects with their mocks. Changes inside the map go
  // unnoticed, which is why a new map is assigned below.
  const renderer = observable({ oViewports: new Map([[Tile1, makeViewport()]]) }, {}, { deep: false })
  const saved = { ...getDefaultBinds(Modality.CT), ActionsMove: { [ViewerAction.MoveFlipH]: true } }
  const binds = open(renderer, saved)
  // Reads oBinds at each call, so earlier choices are kept.
  const choose = (group: ViewerToolGroup, value: object | string) => binds.setBinds({ ...binds.oBinds, [group]: value })
  binds.toggleTool(ViewerMouseTool.MovePanImg, Tile1)
  choose(ViewerToolGroup.Move, ViewerMouseTool.MovePanImg)
  // These two switches are turned on after opening and are not in the saved binds, so the next
  // tile must not get them.
  choose(ViewerToolGroup.ActionsCtrst, { [ViewerAction.CtrstInvert]: true })
  choose(ViewerToolGroup.ActionsMisc, { [ViewerAction.MiscViewTags]: true })

  const moved = makeViewport()
  runInAction(() => (renderer.oViewports = new Map([[Tile2, moved]])))
  // The saved flip is applied and the inversion is not.
  expect(moved.applyAction.mock.calls).toEqual([[ViewerAction.MoveFlipH]])
  // Reading the dataset would mean that the tags switch had come along.
  expect(moved.getDataset).not.toHaveBeenCalled()
  // The tool does come along: the saved one for this group is MoveStackScroll.
  expect(moved._toolStore.toggleTool).toHaveBeenLastCalledWith(ViewerMouseTool.MovePanImg)
})
